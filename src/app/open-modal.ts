import { Type } from '@angular/core';
import type { ModalOptions } from '@ionic/angular';
import { ModalController } from '@ionic/angular/modal-controller';
import { countModal } from '@shared/modals/modals-under-way';

/**
 * Opens a modal whose code is fetched when it is first needed:
 * `await openModal(modalCtrl, () => import('…/auth.modal').then((m) => m.AuthModal))`.
 */
export function openModal(
  modalCtrl: ModalController,
  load: () => Promise<Type<unknown>>,
  options?: Omit<ModalOptions, 'component'>,
): Promise<HTMLIonModalElement> {
  const open = async () => {
    const modal = await modalCtrl.create({ ...options, component: await load() });
    await modal.present();
    return modal;
  };
  return countModal(open());
}

/** Opens a modal like `openModal`, and gives its result: nothing when it was cancelled. */
export async function getFromModal<T>(
  ...args: Parameters<typeof openModal>
): Promise<T | undefined> {
  const modal = await openModal(...args);
  return (await modal.onDidDismiss<T>()).data;
}

/** One is being opened. */
let isOpening = false;

/**
 * The result of a modal: `open` prepares and opens it. Gives nothing when it was cancelled, and does nothing while another
 * one is on its way: after a double tap, two would lie on each other, and the lower one would give back its list without
 * what was typed in the upper one.
 */
export async function askInModal(open: () => Promise<HTMLIonModalElement>): Promise<unknown> {
  if (isOpening) return undefined;
  isOpening = true;
  let modal: HTMLIonModalElement;
  try {
    modal = await open();
  } finally {
    isOpening = false;
  }
  return (await modal.onDidDismiss<unknown>()).data;
}
