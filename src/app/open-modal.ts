import { Type } from '@angular/core';
import type { ModalOptions } from '@ionic/angular';
import { ModalController } from '@ionic/angular/modal-controller';

/**
 * Opens a modal whose code is fetched when it is first needed:
 * `await openModal(modalCtrl, () => import('…/auth.modal').then((m) => m.AuthModal))`.
 * The result of the modal comes from `onDidDismiss()` of what it gives.
 */
export async function openModal(
  modalCtrl: ModalController,
  load: () => Promise<Type<unknown>>,
  options?: Omit<ModalOptions, 'component'>,
): Promise<HTMLIonModalElement> {
  const modal = await modalCtrl.create({ ...options, component: await load() });
  await modal.present();
  return modal;
}
