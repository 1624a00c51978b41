/** Of a page that is closed for a moment: its fields lose the focus, and what is typed on goes nowhere. */
export class KeptFocus {
  /** A field has its focus again, which nobody has entered anew. */
  static isComingBack = false;

  private readonly field: Element | null;
  private readonly table?: HTMLTableElement | null;
  private readonly rowIndex: number;
  private isTypedOn = false;

  constructor(private readonly document: Document) {
    this.field = document.activeElement;
    const row = this.field?.closest('tr');
    this.table = row?.closest('table');
    this.rowIndex = row?.rowIndex ?? -1;
    document.addEventListener('keydown', this.listen);
  }

  /** Unless another field has it by now. Tells whether keys were pressed that no field has taken. */
  giveBack(): boolean {
    const { document } = this;
    document.removeEventListener('keydown', this.listen);
    const field = this.field?.isConnected ? this.field : this.rowOfField;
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

  /** A save closes the row in which the field stood, and may draw it anew. */
  private get rowOfField(): Element | undefined {
    return this.table?.rows[this.rowIndex];
  }

  private get isNowhere(): boolean {
    const { activeElement, body } = this.document;
    return !activeElement || activeElement === body;
  }
}
