/*
 * Models a metier with its gear and taxon group, both read and written as nested references. On
 * reading, the metier can take the label and name of one of the two; on writing, the gear is made
 * to name its table.
 */
import { uncapitalizeFirstLetter } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
  Referential,
  ReferentialRef,
} from '@core/model';

export interface MetierReadOptions {
  /** Shows the metier under the label and name of its gear or of its taxon group. */
  useChildAttributes?: 'TaxonGroup' | 'Gear';
}

/** A way of fishing: a gear used for a group of taxa. */
export class Metier extends Referential {
  static readonly fromObject: Reader<Metier, EntitySource<Metier>, MetierReadOptions> =
    readerOf(Metier);

  gear?: ReferentialRef | null;
  taxonGroup?: ReferentialRef | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    // The minified form stops here, before the gear and taxon group are converted.
    if (options?.minify) return target;
    const gear = this.gear?.asObject(options);
    if (gear && !gear['entityName']) {
      console.warn('Missing gear.entityName in Metier instance');
      gear['entityName'] = 'Gear';
    }
    return { ...target, gear, taxonGroup: this.taxonGroup?.asObject(options) };
  }

  override fromObject(source: EntitySource<Metier>, options?: MetierReadOptions): this {
    super.fromObject(source);
    this.entityName = source.entityName || 'Metier';
    this.gear = ReferentialRef.fromObject(source.gear);
    this.taxonGroup = ReferentialRef.fromObject(source.taxonGroup);
    const child = options?.useChildAttributes;
    if (child) {
      // "TaxonGroup" becomes "taxonGroup", the field's name. Both fields must be filled before
      // this lookup. An empty or missing text of the child leaves the metier's own in place.
      const reference = this[uncapitalizeFirstLetter(child) as 'gear' | 'taxonGroup'];
      this.label = reference?.label || this.label;
      this.name = reference?.name || this.name;
    }
    return this;
  }
}
