/*
 * Queries the products as the modal opens and keeps the list, the loading flag and the error text
 * in signals for the template. The modal closes in one of two ways: with the tapped product as the
 * data of the dismissal, or with no data on cancel, so its opener can tell a choice from none.
 */
import { Component, DestroyRef, inject, Input, OnInit, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ModalController } from '@ionic/angular';
import { messageOf } from '@core/functions';
import { StatusIds } from '@core/model';
import { AggregationType, AggregationTypeFilter } from '@extraction/model/aggregation-type';
import { AggregationService } from '@extraction/services/aggregation.service';
import { ExtractionTitles } from '@extraction/services/extraction-titles.service';
import { SharedModule } from '@shared/shared.module';

/** Lists the products that can be shown on the map. Closes with the chosen one. */
@Component({
  selector: 'app-aggregation-type-select-modal',
  templateUrl: './aggregation-type-select.modal.html',
  styles: `
    .description {
      max-width: 55%;
      color: var(--ion-color-medium);
      text-align: start;
    }
  `,
  imports: [SharedModule],
})
export class AggregationTypeSelectModal implements OnInit {
  private readonly modalCtrl = inject(ModalController);
  private readonly products = inject(AggregationService);
  private readonly titles = inject(ExtractionTitles);
  private readonly destroyRef = inject(DestroyRef);

  @Input() filter: AggregationTypeFilter = {};

  protected readonly privateStatus = StatusIds.TEMPORARY;
  readonly types = signal<AggregationType[]>([]);
  readonly loading = signal(true);
  readonly error = signal<string | null>(null);

  ngOnInit(): void {
    // The filter is read once, so it has to be set by the time the modal is created; changing it
    // afterwards starts no new query.
    this.products
      .watchAll(this.filter)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (types) => {
          this.types.set(types);
          this.loading.set(false);
        },
        error: (error) => {
          // An error ends the stream and `next` runs no more, so the loading flag has to be
          // cleared here as well.
          this.error.set(messageOf(error));
          this.loading.set(false);
        },
      });
  }

  selectType(type: AggregationType): void {
    void this.modalCtrl.dismiss(type);
  }

  cancel(): void {
    void this.modalCtrl.dismiss();
  }

  protected getI18nTypeName(type: AggregationType): string | undefined {
    // An empty name falls through to the titles too, which `??` would not do.
    return type.name || this.titles.getI18nTypeName(type);
  }
}
