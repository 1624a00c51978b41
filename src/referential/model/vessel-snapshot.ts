import { Dayjs } from 'dayjs';
import { fromDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Department,
  Entity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';

/** The part of a vessel from which its snapshot is taken. */
export interface SnapshotVessel {
  id?: number;
  statusId?: number;
  vesselType?: EntitySource<ReferentialRef> | null;
  features?: Pick<
    EntitySource<VesselSnapshot>,
    'name' | 'startDate' | 'endDate' | 'exteriorMarking' | 'basePortLocation'
  > | null;
  registration?:
    | ({ id?: number } & Pick<
        EntitySource<VesselSnapshot>,
        'registrationCode' | 'startDate' | 'endDate' | 'registrationLocation'
      >)
    | null;
}

/** What a vessel was like at some date, in one flat record. Its identifier is that of the vessel. */
export class VesselSnapshot extends Entity {
  static readonly TYPENAME = 'VesselSnapshotVO';

  /** Always a copy. */
  static readonly fromObject: Reader<VesselSnapshot> = copierOf(VesselSnapshot);

  static fromVessel(vessel: SnapshotVessel | null | undefined): VesselSnapshot | undefined {
    if (!vessel) return undefined;
    const { id, vesselType, statusId: vesselStatusId, features, registration } = vessel;
    return VesselSnapshot.fromObject({
      id,
      vesselType,
      vesselStatusId,
      name: features?.name,
      startDate: features?.startDate,
      endDate: features?.endDate,
      exteriorMarking: features?.exteriorMarking,
      basePortLocation: features?.basePortLocation,
      registrationId: registration?.id,
      registrationCode: registration?.registrationCode,
      registrationStartDate: registration?.startDate,
      registrationEndDate: registration?.endDate,
      registrationLocation: registration?.registrationLocation,
    });
  }

  override __typename?: string = VesselSnapshot.TYPENAME;
  /** Painted on the hull. */
  exteriorMarking?: string;
  registrationCode?: string;
  name?: string;
  comments?: string;
  vesselStatusId?: number;
  startDate?: Dayjs;
  endDate?: Dayjs;
  registrationId?: number;
  registrationStartDate?: Dayjs;
  registrationEndDate?: Dayjs;
  administrativePower?: number;
  lengthOverAll?: number;
  grossTonnageGt?: number;
  grossTonnageGrt?: number;
  creationDate?: Dayjs;
  vesselType?: ReferentialRef | null = null;
  basePortLocation?: ReferentialRef | null = null;
  registrationLocation?: ReferentialRef | null = null;
  recorderDepartment?: Department | null = null;
  recorderPerson?: Person | null = null;
  program?: ReferentialRef | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    return {
      ...super.asObject(options),
      program: this.program?.asObject(whole),
      vesselType: this.vesselType?.asObject(whole),
      basePortLocation: this.basePortLocation?.asObject(whole),
      registrationLocation: this.registrationLocation?.asObject(whole),
      recorderDepartment: this.recorderDepartment?.asObject(options),
      recorderPerson: this.recorderPerson?.asObject(options),
    };
  }

  override fromObject(source: EntitySource<VesselSnapshot>): void {
    super.fromObject(source);
    this.exteriorMarking = source.exteriorMarking;
    this.registrationCode = source.registrationCode;
    this.name = source.name;
    this.comments = source.comments || undefined;
    this.vesselStatusId = source.vesselStatusId;
    this.startDate = fromDateISOString(source.startDate);
    this.endDate = fromDateISOString(source.endDate);
    this.registrationId = source.registrationId;
    this.registrationStartDate = fromDateISOString(source.registrationStartDate);
    this.registrationEndDate = fromDateISOString(source.registrationEndDate);
    // The server writes 0 for what was never measured.
    this.administrativePower = source.administrativePower || undefined;
    this.lengthOverAll = source.lengthOverAll || undefined;
    this.grossTonnageGt = source.grossTonnageGt || undefined;
    this.grossTonnageGrt = source.grossTonnageGrt || undefined;
    this.creationDate = fromDateISOString(source.creationDate);
    this.vesselType = ReferentialRef.fromObject(source.vesselType);
    this.basePortLocation = ReferentialRef.fromObject(source.basePortLocation);
    this.registrationLocation = ReferentialRef.fromObject(source.registrationLocation);
    this.recorderDepartment = Department.fromObject(source.recorderDepartment)?.clone();
    this.recorderPerson = Person.fromObject(source.recorderPerson)?.clone();
    this.program = ReferentialRef.fromObject(source.program);
  }
}
