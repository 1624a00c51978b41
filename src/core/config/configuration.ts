/*
 * Holds what a server tells of itself as an entity that is read from plain data and turned back
 * into it, adding images and partners to what Software has. Options stay in properties under their
 * keys; the typed getters go through getProperty(), so they share its fallback to the default.
 */
import { isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Department,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
} from '@core/model';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { optionAsBoolean, optionAsInt, optionAsNumbers, optionAsStrings } from './option-values';
import { Software, SoftwareSource } from './software';

/** What a server tells of itself and of the options of the whole installation. */
export class Configuration extends Software {
  static override readonly TYPENAME = 'ConfigurationVO';

  static override readonly fromObject: Reader<Configuration, ConfigurationSource> =
    readerOf(Configuration);

  override __typename?: string = Configuration.TYPENAME;
  /** Images are addresses or data URLs. */
  smallLogo?: string;
  largeLogo?: string;
  backgroundImages?: string[];
  partners?: Department[];

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    // Partners are entities themselves and are converted with the same options, so that the list
    // holds plain objects.
    target['partners'] = this.partners?.map((partner) => partner.asObject(options));
    return target;
  }

  override fromObject(source: ConfigurationSource): void {
    super.fromObject(source);
    this.smallLogo = source.smallLogo;
    this.largeLogo = source.largeLogo;
    // The array is shared with the source, so whoever changes an entry must copy the list first,
    // as embedImages() does.
    this.backgroundImages = source.backgroundImages ?? undefined;
    this.partners = source.partners?.filter(isNotNil).map((partner) => copyPartner(partner));
  }

  /** The stored value, else the definition's default unless that is empty. */
  getProperty<T = string>(definition: FormFieldDefinition): T | undefined {
    // A stored empty string wins over the default, since only null and undefined pass the first
    // test. T is merely asserted; nothing is converted here.
    return (this.properties[definition.key] ?? (definition.defaultValue || undefined)) as T;
  }

  getPropertyAsBoolean(definition: FormFieldDefinition): boolean | undefined {
    return optionAsBoolean(this.getProperty(definition));
  }

  getPropertyAsInt(definition: FormFieldDefinition): number | undefined {
    return optionAsInt(this.getProperty(definition));
  }

  getPropertyAsNumbers(definition: FormFieldDefinition): number[] | undefined {
    return optionAsNumbers(this.getProperty(definition));
  }

  getPropertyAsStrings(definition: FormFieldDefinition): string[] | undefined {
    return optionAsStrings(this.getProperty(definition));
  }
}

/** Never the same object: the stored configuration holds other logos than the published one. */
const copyPartner: Reader<Department> = copierOf(Department);

/**
 * A new member has to be named here before fromObject() can read it from a source.
 */
type OwnImages = Pick<Configuration, 'smallLogo' | 'largeLogo' | 'backgroundImages' | 'partners'>;
export type ConfigurationSource = SoftwareSource & EntitySource<OwnImages>;
