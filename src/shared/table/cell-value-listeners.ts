/*
 * Feeds one emitter per registered name from a control in the form of the row being edited.
 * Registration comes first and outlives the rows: start binds a name to the form of the current
 * row, while stop and stopAll cut that binding and leave the emitter alone. Subscribers therefore
 * stay attached from one row to the next.
 */
import { EventEmitter } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Subscription } from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';

interface CellValueListener {
  values: EventEmitter<unknown>;
  formPath: string;
  emitInitialValue: boolean;
  subscription?: Subscription;
}

/** Follows the values of some cells in whichever row is being edited. */
export class CellValueListeners {
  private readonly listeners = new Map<string, CellValueListener>();

  has(name: string): boolean {
    return this.listeners.has(name);
  }

  /** A name registered before keeps its settings. */
  register(name: string, formPath = name, emitInitialValue = true): EventEmitter<unknown> {
    const listener = this.listeners.get(name) ?? {
      values: new EventEmitter<unknown>(),
      formPath,
      emitInitialValue,
    };
    this.listeners.set(name, listener);
    return listener.values;
  }

  start(name: string, form: FormGroup | null): void {
    const listener = this.listeners.get(name);
    if (!listener) {
      console.warn(
        `[table] Listener with name {${name}} not registered! Please call registerCellValueChanges() before;`,
      );
      return;
    }
    // Runs before the null check, so that a former row is let go even when the new one has no
    // form.
    this.stop(name);
    // A row that is edited in a modal has none.
    if (!form) return;
    const { formPath, values } = listener;
    const control = AppFormUtils.getControlFromPath(form, formPath);
    if (!control) {
      console.warn(`[table] Could not listen to cell changes: no control at {${formPath}}`);
      return;
    }
    // Disabling a control also fires valueChanges, hence the test for enabled.
    listener.subscription = control.valueChanges.subscribe((value) => {
      if (control.enabled) values.emit(value);
    });
    // Unlike later values, the first is sent even when the control is disabled.
    if (listener.emitInitialValue) values.emit(control.value);
  }

  stop(name: string): void {
    this.listeners.get(name)?.subscription?.unsubscribe();
  }

  stopAll(): void {
    for (const name of this.listeners.keys()) this.stop(name);
  }
}
