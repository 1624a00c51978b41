import { ModalController } from '@ionic/angular/modal-controller';
import { getFromModal } from '@app/open-modal';
import { ReferentialRef } from '@core/model';
import { ReferentialRefFilter } from '@referential/services/referential-ref.service';

/** Lets the user pick records of the reference table that the filter names; none when the user gives up. */
export async function selectReferentials(
  modalCtrl: ModalController,
  filter: ReferentialRefFilter,
  options?: { allowMultiple?: boolean },
): Promise<ReferentialRef[]> {
  const data = await getFromModal<ReferentialRef[]>(
    modalCtrl,
    () =>
      import('@referential/select/select-referential.modal').then((m) => m.SelectReferentialModal),
    { componentProps: { filter, ...options }, cssClass: 'modal-large' },
  );
  return data ?? [];
}
