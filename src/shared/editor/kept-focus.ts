/** Of a page that is closed for a moment: its fields lose the focus, and what is typed on goes nowhere. */
export class KeptFocus {
  /** A field has its focus again, which nobody has entered anew. */
  static isComingBack = false;

  private readonly field: Element | null;
  private isTypedOn = false;

  constructor(private readonly document: Document) {
    this.field = document.activeElement;
    document.addEventListener('keydown', this.listen);
  }

  /** Unless another field has it by now. Tells whether keys were pressed that no field has taken. */
  giveBack(): boolean {
    const { document, field } = this;
    document.removeEventListener('keydown', this.listen);
    if (this.isNowhere && field instanceof HTMLElement) {
      KeptFocus.isComingBack = true;
      field.focus();
      KeptFocus.isComingBack = false;
    }
    return this.isTypedOn;
  }

  private readonly listen = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void => {
    const isText = key.length === 1 && !ctrlKey && !metaKey && !altKey;
    if (isText && this.isNowhere) this.isTypedOn = true;
  };

  private get isNowhere(): boolean {
    const { activeElement, body } = this.document;
    return !activeElement || activeElement === body;
  }
}
