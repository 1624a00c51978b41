/*
 * Shows records in editable rows and keeps each linked to its parent sample, taken from a list
 * that the page supplies. Records and parents arrive separately: loading links the records to the
 * parents known by then, and a new list of parents links the existing rows again and deletes those
 * whose parent was withdrawn. The tag belongs to the parent; it is hidden as a column and copied
 * into the records only on saving. Deletions run asynchronously, so saving waits for the one that
 * a changed list has started.
 */
import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { firstFalsePromise, joinPropertiesPath, suggestFromArray } from '@core/functions';
import { EntityUtils } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { UsageMode } from '@core/settings/local-settings';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { PmfmNamePipe } from '@data/measurement/pmfm.pipes';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Sample } from '@trip/model/sample';
import { SubSampleValidatorService } from '@trip/validators/sub-sample-validator.service';
import { SampleValuePipe } from './sample-value.pipe';

type Pmfms = DenormalizedPmfmStrategy[];

/** What the template needs, here and in the tables that share it. */
export const SUB_SAMPLES_IMPORTS = [PmfmColumnComponent, SampleValuePipe, TABLE_IMPORTS] as const;

/**
 * What happened to samples later, such as the release of tagged fish. Each record belongs to one of the samples that the
 * page around offers, and goes with it.
 */
@Component({
  selector: 'app-sub-samples-table',
  templateUrl: './sub-samples.table.html',
  imports: [SUB_SAMPLES_IMPORTS],
})
export class SubSamplesTable extends InMemoryMeasurementsTable<Sample> implements OnInit {
  /** Otherwise each record is labelled by its level and number. */
  @Input({ transform: booleanAttribute }) showLabelColumn = false;
  @Input() usageMode?: UsageMode;
  /** Those of the parents that get no record by `autoFillTable`. */
  @Input() endedParents: readonly Sample[] = [];

  /** The samples are known by their tags. */
  protected displayParentPmfm?: DenormalizedPmfmStrategy;
  protected readonly equalSamples = Sample.equals as (a: unknown, b: unknown) => boolean;
  private readonly pmfmNames = inject(PmfmNamePipe);
  private parents: Sample[] = [];
  /**
   * Already resolved at first, so `save` goes straight on until `linkRowsToParents` starts a
   * deletion.
   */
  private orphansDeleted: Promise<unknown> = Promise.resolve();

  /**
   * The callbacks must be arrow functions that run later: `this` does not exist until `super` has
   * returned, and using it earlier throws.
   */
  constructor() {
    super(
      Sample,
      new InMemoryEntitiesService<Sample>(Sample, {
        equals: Sample.equals,
        // Without a chosen column, records are ordered by the number of their sample.
        onSort: (samples, sortBy, direction) =>
          this.memoryDataService.sort(samples, sortBy ?? 'parent.rankOrder', direction),
        onLoad: (samples) => this.linkDataToParent(samples),
        onSave: (samples) => this.copyTags(samples),
      }),
      inject(SubSampleValidatorService),
      {
        reservedStartColumns: ['parent'],
        reservedEndColumns: ['comments'],
        mapPmfms: (pmfms) => this.mapPmfms(pmfms),
      },
    );
    this.i18nColumnPrefix = 'TRIP.SAMPLE.TABLE.';
    this.inlineEdition = true;
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
  }

  /** Records of a sample that is gone are deleted; all others follow theirs. */
  @Input()
  set availableParents(parents: Sample[] | null | undefined) {
    // Compared by reference: a list that was changed in place is ignored, so the page has to give
    // a new array. Null counts as an empty list and thus deletes the records of the samples
    // offered before.
    if (parents === this.parents) return;
    const former = this.parents;
    this.parents = parents ?? [];
    this.linkRowsToParents(former);
  }
  get availableParents(): Sample[] {
    return this.parents;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Registered at once with the taxon alone, as the measured columns may come later. When they
    // do, it is registered again, with the tag if there is one.
    this.registerParentField();
    this.follow(this.$pmfms, (pmfms) => {
      if (!pmfms) return;
      this.displayParentPmfm = pmfms.find(isTag);
      this.registerParentField();
      this.markForCheck();
    });
  }

  override async onNewEntity(sample: Sample): Promise<void> {
    await super.onNewEntity(sample);
    // Must come after `super`, since the label contains the number: record 4 of level RELEASE
    // becomes RELEASE#4.
    if (!this.showLabelColumn) sample.label = `${this.acquisitionLevel}#${sample.rankOrder}`;
  }

  /** A record whose sample is gone must not be saved on its way out. */
  override async save(): Promise<boolean> {
    await this.orphansDeleted;
    return super.save();
  }

  override getI18nColumnName(column: string): string {
    return column === 'parent' && this.displayParentPmfm
      ? this.pmfmNames.transform(this.displayParentPmfm)
      : super.getI18nColumnName(column);
  }

  /** Adds a record for each sample without one. Stops at the first that needs more, which the user then completes. */
  async autoFillTable(): Promise<void> {
    // Both waits are needed before looking for samples without a record: while rows are still
    // loading, a sample could seem to have none and get a second one.
    await this.ready();
    await firstFalsePromise(this.dataSource!.$busy);
    if (this.disabled || !this.confirmEditCreate()) {
      console.warn(
        '[sub-samples-table] Skipping autofill, as table is disabled or still editing a row',
      );
      return;
    }
    this.markAsLoading();
    try {
      for (const parent of this.findUnusedParents()) {
        const sample = Object.assign(new Sample(), { parent });
        // The new row is left in edition, so that the next line decides: a complete row is
        // confirmed and the loop goes on, an incomplete one stays open for the user.
        const row = await this.addEntityToTable(sample, { confirmCreate: false });
        if (!this.confirmEditCreate(undefined, row)) break;
      }
    } catch (error) {
      console.error('[sub-samples-table] Could not fill the table', error);
      this.setError(error);
    } finally {
      this.markAsLoaded();
    }
  }

  /**
   * A record is judged by its sample, whose taxon decides what is measured. Before a parent is
   * chosen, an empty object stands in for it.
   */
  protected override isAsked(pmfm: DenormalizedPmfmStrategy, { parent }: Sample): boolean {
    return isMeasuredOn(pmfm, parent ?? {});
  }

  protected isNew({ id }: TableElement<Sample>): boolean {
    return id === NEW_ROW_ID;
  }

  protected async deleteRow(event: Event, row: TableElement<Sample>): Promise<void> {
    // Keeps the click from bubbling up to the row, which is about to go.
    event.stopPropagation();
    await this.deleteRows([row]);
  }

  protected suggestParent(value: unknown) {
    const { displayParentPmfm, parents } = this;
    const order = displayParentPmfm ? tagPath() : 'taxonGroup.id';
    // Sorts a copy, because `parents` is the page's own array and its order is also the one in
    // which `autoFillTable` adds records.
    return suggestFromArray(EntityUtils.sort([...parents], order), value, {
      searchAttribute: displayParentPmfm ? tagPath() : 'rankOrder',
    });
  }

  /** The tag is that of the sample: nobody types it again here. */
  protected mapPmfms(pmfms: Pmfms): Pmfms {
    // Changes the given objects themselves and leaves them in the list, where `ngOnInit` looks for
    // the tag. If it stayed required, a hidden empty field would block the row.
    for (const pmfm of pmfms.filter(isTag)) {
      pmfm.hidden = true;
      pmfm.required = false;
    }
    return pmfms;
  }

  private registerParentField(): void {
    const taxon = this.settings
      .getFieldDisplayAttributes('taxonName')
      .map((attribute) => `taxonName.${attribute}`);
    const tag = this.displayParentPmfm;
    // With the attributes label and name and a tag, this gives the tag, `taxonName.label` and
    // `taxonName.name`, with column sizes 4, 2 and undefined.
    const attributes = tag ? [tagPath(), ...taxon] : taxon;
    this.registerAutocompleteField('parent', {
      suggestFn: (value) => this.suggestParent(value),
      showAllOnFocus: true,
      class: 'min-width-large',
      mobile: this.mobile,
      attributes,
      columnSizes: tag && [4, ...taxon.map((path) => (path.endsWith('label') ? 2 : undefined))],
      columnNames: attributes.map((path) =>
        tag && path === tagPath()
          ? this.pmfmNames.transform(tag)
          : `REFERENTIAL.${path.split('.').at(-1)!.toUpperCase()}`,
      ),
      // A chosen sample is shown by its tag alone if tags are measured, else by its taxon; the
      // list of suggestions shows both.
      displayWith: (parent) =>
        parent ? joinPropertiesPath(parent, tag ? [tagPath()] : taxon) : '',
    });
  }

  private findUnusedParents(): Sample[] {
    // Ended parents are treated as if they had a record: of samples 1 to 4, with a record for 2
    // and 4 ended, samples 1 and 3 are left.
    const used = this.dataSource!.rows.map((row) => this.toEntity(row).parent);
    const others = [...used, ...this.endedParents];
    return this.parents.filter((parent) => !others.some((other) => Sample.equals(other, parent)));
  }

  /**
   * Returns the object from the current list, not the one passed in, so the caller gets the tag as
   * it is now.
   */
  private findParent(sample: Pick<Sample, 'id' | 'label'>): Sample | undefined {
    return this.parents.find((parent) => Sample.equals(parent, sample));
  }

  private linkRowsToParents(former: Sample[]): void {
    // Only collected during the loop, because deleting changes the rows that it walks through.
    const orphans: TableElement<Sample>[] = [];
    for (const row of this.dataSource!.rows) {
      const control = row.validator!.controls['parent'];
      // Read from the form, so a row in edition is linked too. The field may also hold null or
      // text, which the next check skips.
      const parent: unknown = control.value;
      // Nothing is chosen yet.
      if (!(parent instanceof Object)) continue;
      const current = this.findParent(parent);
      // Gone means offered before and no longer now. If samples 1 and 2 were offered and now only
      // 2 is, a record of 1 is deleted, one of 2 gets the new object, and one of 7 is left as it
      // is.
      const isGone = !current && former.some((other) => Sample.equals(other, parent));
      if (isGone) orphans.push(row);
      else if (current) control.setValue(current, { emitEvent: false });
    }
    // The tag of a sample may have been corrected.
    this.markForCheck();
    if (orphans.length) this.orphansDeleted = this.deleteRows(orphans);
  }

  private async deleteRows(rows: TableElement<Sample>[]): Promise<void> {
    // Let go of first, so that the table does not go on editing a row that is being removed, even
    // one with invalid input.
    if (this.editedRow && rows.includes(this.editedRow)) this.editedRow = undefined;
    // Not awaited yet: the table has to be marked dirty in the same turn, before the caller can
    // continue.
    const deletion = this.dataSource!.deleteAll(rows);
    // At once: the page may give another list next, which has no changes.
    this.markAsDirty({ emitEvent: false });
    await deletion;
    this.updateRowCount();
    this.markForCheck();
  }

  /** A record whose sample is not offered keeps it. */
  private linkDataToParent(samples: Sample[]): Sample[] {
    for (const sample of samples) {
      const { parent, parentId } = sample;
      // The record's own `parentId` comes before the id of its parent object; the label can
      // identify a sample that has no id yet.
      sample.parent =
        this.findParent({ id: parentId ?? parent?.id, label: parent?.label }) ?? parent;
    }
    return samples;
  }

  /** As it is now: a tag may have been corrected since. */
  private copyTags(samples: Sample[]): Sample[] {
    const pmfm = this.displayParentPmfm;
    // Without a tag column, the records keep the values they have.
    if (!pmfm) return samples;
    for (const { parent, measurementValues } of samples) {
      if (!parent) continue;
      // The tag overwrites whatever the record held, and a sample without a tag removes it, so no
      // outdated tag remains. Records without a parent were skipped above and keep theirs.
      const tag = PmfmValueUtils.toModelValue(parent.measurementValues[pmfm.id!], pmfm);
      if (tag) measurementValues[pmfm.id!] = tag;
      else delete measurementValues[pmfm.id!];
    }
    return samples;
  }
}

function isTag({ id }: DenormalizedPmfmStrategy): boolean {
  return id === PmfmIds.TAG_ID;
}

/**
 * One path for sorting, searching and showing samples by tag, so these cannot drift apart.
 */
function tagPath(): string {
  return `measurementValues.${PmfmIds.TAG_ID}`;
}
