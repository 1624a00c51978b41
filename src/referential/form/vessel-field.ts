import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { StatusIds } from '@core/model';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselSnapshotFilter } from '@referential/model/vessel-snapshot-filter';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';

type Options = MatAutocompleteFieldAddOptions<VesselSnapshot, VesselSnapshotFilter>;

interface FieldRegister {
  registerAutocompleteField(
    name: string,
    options: Options,
  ): MatAutocompleteFieldConfig<VesselSnapshot, VesselSnapshotFilter>;
}

/** For a field `vesselSnapshot`. Among its suggestions, the base port tells vessels of the same name apart. */
export function registerVesselField(
  form: FieldRegister,
  service: VesselSnapshotService,
  portAttributes: string[],
): void {
  const field = form.registerAutocompleteField('vesselSnapshot', {
    service: service as Options['service'],
    attributes: ['exteriorMarking', 'name'],
    filter: { statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY] },
    class: 'min-width-large',
  });
  // The first title of the port is enough for all that tells it.
  field.columnNames = [
    ...field.attributes.map(() => undefined),
    ...portAttributes.map((_name, index) => (index ? '' : undefined)),
  ];
  field.attributes = [
    ...field.attributes,
    ...portAttributes.map((name) => `basePortLocation.${name}`),
  ];
}
