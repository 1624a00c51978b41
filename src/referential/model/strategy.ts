import { equalsOrNil, isNil, isNotNil, toDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  Referential,
  ReferentialRef,
} from '@core/model';
import { AppliedStrategy, StrategyDepartment } from './applied-strategy';
import { DenormalizedPmfmStrategy } from './denormalized-pmfm-strategy';
import { PmfmStrategy } from './pmfm-strategy';
import { TaxonGroupStrategy, TaxonNameStrategy } from './taxon-strategy';
import { toModels } from './to-models';

/** How data is collected under a program: what is measured, on which gears and taxa, where, when and by whom. */
export class Strategy extends Referential {
  static readonly TYPENAME: string = 'StrategyVO';

  static readonly fromObject: Reader<Strategy> = readerOf(Strategy);

  override __typename?: string = Strategy.TYPENAME;
  /** Label of the account that the strategy is charged to. */
  analyticReference?: string;
  programId?: number;
  appliedStrategies: AppliedStrategy[] = [];
  /** What is measured, as the strategy editors change it. */
  pmfms?: PmfmStrategy[];
  /** What is measured, as data forms need it. */
  denormalizedPmfms?: DenormalizedPmfmStrategy[];
  departments: StrategyDepartment[] = [];
  gears: ReferentialRef[] = [];
  taxonGroups: TaxonGroupStrategy[] = [];
  taxonNames: TaxonNameStrategy[] = [];

  constructor(source?: Pick<EntitySource<Strategy>, 'id' | 'label' | 'name'> | null) {
    super();
    this.id = source?.id;
    this.label = source?.label;
    this.name = source?.name;
  }

  /** Only gears are minified: the other lists belong to the strategy. */
  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    return {
      ...super.asObject(options),
      programId: this.programId,
      creationDate: toDateISOString(this.creationDate),
      appliedStrategies: this.appliedStrategies?.map((item) => item.asObject(whole)),
      pmfms: this.pmfms?.map((item) => item.asObject(whole)),
      denormalizedPmfms: this.denormalizedPmfms?.map((item) => item.asObject(whole)),
      departments: this.departments?.map((item) => item.asObject(whole)),
      gears: this.gears?.map((item) => item.asObject(options)),
      taxonGroups: this.taxonGroups?.map((item) => item.asObject(whole)),
      taxonNames: this.taxonNames?.map((item) => item.asObject(whole)),
    };
  }

  override fromObject(source: EntitySource<Strategy>): this {
    super.fromObject(source);
    this.analyticReference = source.analyticReference;
    this.programId = source.programId;
    this.appliedStrategies = toModels(AppliedStrategy, source.appliedStrategies);
    this.pmfms = toModels(PmfmStrategy, source.pmfms);
    this.denormalizedPmfms = toModels(DenormalizedPmfmStrategy, source.denormalizedPmfms);
    this.departments = toModels(StrategyDepartment, source.departments);
    this.gears = toModels(ReferentialRef, source.gears);
    this.taxonGroups = toModels(TaxonGroupStrategy, source.taxonGroups);
    this.taxonNames = toModels(TaxonNameStrategy, source.taxonNames);
    return this;
  }

  override equals(other: Strategy | null | undefined): boolean {
    if (isNil(other)) return false;
    if (isNotNil(this.id) && super.equals(other)) return true;
    return (
      isNotNil(this.label) &&
      this.label === other.label &&
      equalsOrNil(this.programId, other.programId)
    );
  }
}
