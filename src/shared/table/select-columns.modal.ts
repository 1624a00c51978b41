import {
  Component,
  CUSTOM_ELEMENTS_SCHEMA,
  ElementRef,
  inject,
  Injector,
  Input,
  OnInit,
  afterNextRender,
} from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonReorder,
  IonReorderGroup,
  IonTitle,
  IonToolbar,
  ModalController,
} from '@ionic/angular';
import { defineCustomElement as defineToggle } from '@ionic/core/components/ion-toggle.js';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack, checkmark } from 'ionicons/icons';
import { ColumnItem } from './table-columns';

/** What the list tells when the user has dropped a column. */
export interface ReorderDetail {
  from: number;
  to: number;
  complete(data?: boolean): void;
}

/** Lets the user choose which columns a table shows, and in which order. Changes the given list in place. */
@Component({
  selector: 'table-select-columns',
  templateUrl: './select-columns.modal.html',
  host: { class: 'ion-page' },
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonReorder,
    IonReorderGroup,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  // The toggle as an element: its wrapper would bring Angular's forms into the first download.
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
})
export class TableSelectColumnsModal implements OnInit {
  private readonly modalCtrl = inject(ModalController);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly injector = inject(Injector);

  @Input() columns: ColumnItem[] = [];
  @Input() canHideColumns = true;

  constructor() {
    defineToggle();
    addIcons({ arrowBack, checkmark });
  }

  ngOnInit(): void {
    this.columns ??= [];
    for (const column of this.columns) {
      column.visible = !this.canHideColumns || column.visible;
      column.canHide ??= this.canHideColumns;
    }
  }

  onRenderItems({ detail }: { detail: ReorderDetail }): void {
    this.move(detail.from, detail.to);
    // The list is redrawn from `columns`.
    detail.complete(false);
  }

  close(): Promise<boolean> {
    return this.modalCtrl.dismiss(this.columns);
  }

  cancel(): Promise<boolean> {
    return this.modalCtrl.dismiss();
  }

  /** The handle answers to the arrow keys too. */
  protected moveByKey(event: Event, from: number, delta: number): void {
    event.preventDefault();
    const to = from + delta;
    if (to < 0 || to >= this.columns.length) return;
    this.move(from, to);
    afterNextRender(() => this.handles[to]?.focus(), { injector: this.injector });
  }

  private move(from: number, to: number): void {
    this.columns.splice(to, 0, ...this.columns.splice(from, 1));
  }

  private get handles(): NodeListOf<HTMLElement> {
    return this.element.nativeElement.querySelectorAll('ion-reorder');
  }
}
