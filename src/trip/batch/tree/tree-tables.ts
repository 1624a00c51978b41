import { EventEmitter } from '@angular/core';
import { Observable } from 'rxjs';
import { ChildForm } from '@core/form/child-form';
import { UsageMode } from '@core/settings/local-settings';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TableElement } from '@shared/table/table-element';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';

export interface AutoFillOptions {
  /** Beginnings of the labels of the species to fill in; all species of the program by default. */
  defaultTaxonGroups?: string[] | null;
}

/** What a catch holds, with the rows that are being typed. */
export interface CatchSize {
  species: number;
  individuals: number;
}

/** What the tree asks of both its tables: those based on `InMemoryMeasurementsTable` have it. */
export interface TreeTable<T> extends ChildForm {
  value: T[] | null | undefined;
  programLabel: string | null | undefined;
  usageMode?: UsageMode;
  showTaxonNameColumn: boolean;
  /** Nothing until it is known what to measure. */
  readonly $pmfms: Observable<DenormalizedPmfmStrategy[] | undefined>;
  /** Resolves as soon as it is known what to measure, or that this can't be known. */
  ready(): Promise<void>;
  save(): Promise<boolean>;
  /** False: the row that is edited is invalid. */
  confirmEditCreate(): boolean;
  /** With the rows that are being typed. */
  readonly recordCount: number;
  readonly editedRow?: TableElement<T>;
  cancelOrDelete(
    event: Event | undefined,
    row: TableElement<T>,
    confirmed?: boolean,
  ): Promise<void>;
  addRow(event?: Event): boolean;
}

/** The species of the catch. */
export interface SpeciesTable extends TreeTable<BatchGroup> {
  canAddSpecies: boolean;
  /** False where species can only be read. */
  readonly canAddRows: boolean;
  showTaxonGroupColumn: boolean;
  /** Labels of species that nobody weighs. */
  taxonGroupsNoWeight?: string[];
  defaultTaxonGroups?: string[] | null;
  /** The individuals of all species, read anew each time. */
  availableSubBatches?: SubBatch[] | Observable<SubBatch[]>;
  /** All individuals, after the user has changed some in their modal. */
  readonly onSubBatchesChanges: EventEmitter<SubBatch[]>;
  /** By the user: their individuals go with them. */
  readonly onDeletedGroups: EventEmitter<BatchGroup[]>;
  /** The species as individuals know them, after each change of a row. */
  readonly parents$: Observable<BatchGroup[]>;
  /**
   * By which the species are sorted. Nothing while the columns can't be built: `error` then says why, and the tree keeps
   * what is stored.
   */
  readonly qvPmfm?: DenormalizedPmfmStrategy;
  autoFillTable(options?: AutoFillOptions): Promise<void>;
  /** Counts the individuals of each species, where there are or were any. */
  updateIndividualCounts(subBatches: readonly SubBatch[]): void;
}

/** The individuals of all species, where there is room for a table. */
export interface IndividualsTable extends TreeTable<SubBatch> {
  showIndividualCount: boolean;
  /** Equal individuals share a row. */
  readonly individualTotal: number;
  qvPmfm?: DenormalizedPmfmStrategy;
  /** Links the rows to these species in place: none is loaded again, and none removed. */
  setAvailableParents(parents: BatchGroup[]): Promise<void>;
  /** Also those that are half typed. */
  deleteIndividualsOf(groups: readonly BatchGroup[]): Promise<void>;
  /** Adds what stands in the entry form, if a measure was typed there. False when that is invalid. */
  submitEntry(): Promise<boolean>;
}
