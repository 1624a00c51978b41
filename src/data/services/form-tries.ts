import { inject, Injectable } from '@angular/core';
import { SendingNote } from './outbox-waiting';
import { SentNumbers } from './sent-numbers';

/** What forms have sent of their new records: saved again, a form goes on with what the server may have. */
@Injectable({ providedIn: 'root' })
export class FormTries {
  private readonly sentNumbers = inject(SentNumbers);
  /** Of what has left the device again after the server had failed: it may be there. */
  private readonly notes = new WeakMap<object, SendingNote>();
  /** What the records were called here when they left last. */
  private readonly numbers = new WeakMap<object, number>();

  keepNote(form: object | undefined, note: SendingNote | undefined): void {
    if (form && note) this.notes.set(form, note);
  }

  takeNote(form: object | undefined): SendingNote | undefined {
    const note = form && this.notes.get(form);
    if (note) this.notes.delete(form);
    return note;
  }

  keepNumber(form: object | undefined, id: number): void {
    if (form) this.numbers.set(form, id);
  }

  /** What a record was called here that had arrived when its form took it back: an earlier try was found there. */
  async findArrived(type: string, form: object | undefined): Promise<number | undefined> {
    const id = form && this.numbers.get(form);
    return id && (await this.sentNumbers.findLast(type, id)) > 0 ? id : undefined;
  }
}
