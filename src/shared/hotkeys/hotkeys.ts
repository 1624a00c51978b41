import { DOCUMENT, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { EventManager } from '@angular/platform-browser';
import { ModalController } from '@ionic/angular';
import { Observable } from 'rxjs';
import { isNotNilOrBlank } from '@core/functions';
import { topOverlay } from '@shared/modals/top-overlay';
import { HotkeysDialogComponent } from './hotkeys-dialog';

export interface ShortcutOptions {
  /** Modifiers and key, joined by ".": "control.s", "escape", "shift.?". */
  keys: string;
  /** Translation key; lists the shortcut in the help. */
  description?: string;
  /** Where keys are listened to; the whole document unless given. */
  element?: HTMLElement | Document;
  /** The modal to which the shortcut belongs; without it, the shortcut acts while no modal is open. */
  elementName?: string;
  preventDefault?: boolean;
}

/** Attribute of a modal that holds the name to which its shortcuts are tied. */
export const MODAL_NAME_ATTRIBUTE = 'data-modal-name';

/** Keys with a modifier that belong to the field in which the user types. */
const EDITING_KEYS = ['control.z'];

/** The application's keyboard shortcuts. Shift+? lists them. */
@Injectable({ providedIn: 'root' })
export class Hotkeys {
  private readonly document = inject(DOCUMENT);
  private readonly eventManager = inject(EventManager);
  private readonly modalCtrl = inject(ModalController);
  /** Those with a description; several components may use the same keys. */
  private described: { keys: string; description: string }[] = [];

  constructor() {
    this.addShortcut({ keys: 'shift.?' })
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.openHelpModal());
  }

  /** The shortcut is active while the stream is followed. */
  addShortcut(options: ShortcutOptions): Observable<KeyboardEvent> {
    const { keys, description, element = this.document, preventDefault = true } = options;
    const entry = isNotNilOrBlank(description) ? { keys, description } : undefined;
    if (entry) this.described.push(entry);

    return new Observable<KeyboardEvent>((subscriber) => {
      const stopListening = this.eventManager.addEventListener(
        element as HTMLElement,
        `keydown.${keys}`,
        (event: KeyboardEvent) => {
          if (!this.isInFront(options.elementName) || event.repeat) return;
          if (isTextKey(keys) && isEditable(event)) return;
          if (preventDefault) event.preventDefault();
          subscriber.next(event);
        },
      );
      return () => {
        stopListening();
        this.described = this.described.filter((other) => other !== entry);
      };
    });
  }

  async openHelpModal(): Promise<void> {
    const modal = await this.modalCtrl.create({
      component: HotkeysDialogComponent,
      componentProps: {
        descriptions: new Map(this.described.map(({ keys, description }) => [keys, description])),
      },
      cssClass: 'hotkeys-dialog',
    });
    await modal.present();
  }

  private isInFront(modalName?: string): boolean {
    const overlay = topOverlay(this.document);
    return !overlay || (!!modalName && overlay.getAttribute(MODAL_NAME_ATTRIBUTE) === modalName);
  }
}

/** Whether the keys write or undo text when they are pressed in a field. */
function isTextKey(keys: string): boolean {
  const parts = keys.split('.');
  const key = parts.pop() ?? '';
  return (
    EDITING_KEYS.includes(keys) || (key.length === 1 && parts.every((part) => part === 'shift'))
  );
}

const BUTTON_TYPES = [
  'button',
  'checkbox',
  'color',
  'file',
  'image',
  'radio',
  'range',
  'reset',
  'submit',
];

function isEditable(event: Event): boolean {
  const target = event.composedPath()[0];
  if (target instanceof HTMLInputElement) {
    return !target.readOnly && !BUTTON_TYPES.includes(target.type);
  }
  if (target instanceof HTMLTextAreaElement) return !target.readOnly;
  return target instanceof HTMLElement && target.isContentEditable;
}
