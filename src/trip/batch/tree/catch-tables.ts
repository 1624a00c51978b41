import { appError } from '@core/functions';
import type { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import type { BatchGroupsTable } from '../groups/batch-groups.table';
import type { SubBatchesTable } from '../individuals/sub-batches.table';
import { joinTree, splitTree, toParentGroup } from '../model/catch-tree';

/** What a catch holds, with the rows that are being typed. */
export interface CatchSize {
  species: number;
  individuals: number;
}

interface TablesOfCatch {
  species: BatchGroupsTable;
  individuals?: SubBatchesTable;
  /** Nobody sees them: what was left half typed can't be completed, and must not keep the catch from being saved. */
  hidden: boolean;
}

/** The species and the individuals of a catch while they stand in their tables. */
export class CatchTables {
  /** Where individuals wait that have no table, as on a phone. */
  readonly subBatchesService = new InMemoryEntitiesService<SubBatch>(SubBatch, {
    equals: Batch.equals,
  });
  /** As it was before the tables took it. */
  private tree = new Batch();
  /** What the tables don't hold of it, while they do. */
  private held?: { qvPmfm: PmfmLike; others: Batch[] };

  constructor(private readonly getTables: () => TablesOfCatch) {}

  /** Otherwise the tables are empty, and what would be typed in them had no place. */
  get filled(): boolean {
    return !!this.held;
  }

  get size(): CatchSize {
    const { species, individuals } = this.getTables();
    if (!this.held) return sizeOf(this.tree);
    return {
      species: species.recordCount,
      individuals:
        individuals?.individualTotal ??
        BatchUtils.sumObservedIndividualCount(this.subBatchesService.value),
    };
  }

  clear(): void {
    const { species, individuals } = this.getTables();
    this.tree = new Batch();
    this.held = undefined;
    this.subBatchesService.value = [];
    species.value = [];
    if (individuals) individuals.value = [];
  }

  /** Leaves the tables empty when they can't show a catch: they say why. */
  async show(tree: Batch): Promise<void> {
    this.clear();
    this.tree = tree;
    const { species, individuals } = this.getTables();
    const { qvPmfm } = species;
    if (!qvPmfm) return;
    const { groups, subBatches, others } = splitTree(tree, qvPmfm);
    this.held = { qvPmfm, others };
    species.value = groups;
    if (!individuals) {
      this.subBatchesService.value = subBatches;
      return;
    }
    individuals.qvPmfm = qvPmfm;
    await individuals.setAvailableParents(groups.map(toParentGroup));
    individuals.value = subBatches;
  }

  /** Species are sorted in another way as soon as the program is known, or changes. */
  async followProgram(): Promise<void> {
    const { species } = this.getTables();
    if (species.qvPmfm?.id !== this.held?.qvPmfm.id) await this.show(await this.read(this.tree));
  }

  /** The catch with what was typed in the tables. Fails when a row is invalid. */
  async read(root: Batch): Promise<Batch> {
    if (!this.held) return Object.assign(root.clone(), { children: this.tree.children });
    const { species, individuals, hidden } = this.getTables();
    if (individuals?.enabled && !(await individuals.submitEntry()) && !hidden) {
      throw appError('TABLE_INVALID_ROW_ERROR');
    }
    if (individuals) {
      // A species that is just being corrected takes its individuals along.
      await this.save(species);
      await individuals.setAvailableParents((species.value ?? []).map(toParentGroup));
    }
    const subBatches = await this.getSubBatches();
    species.updateIndividualCounts(subBatches);
    await this.save(species);
    const { others, qvPmfm } = this.held;
    return joinTree(root, species.value ?? [], subBatches, others, qvPmfm);
  }

  async getSubBatches(): Promise<SubBatch[]> {
    const { individuals } = this.getTables();
    if (individuals) await this.save(individuals);
    return (individuals ?? this.subBatchesService).value ?? [];
  }

  /** Takes what the user has made of the individuals elsewhere. */
  async replaceSubBatches(subBatches: SubBatch[]): Promise<void> {
    const { individuals } = this.getTables();
    if (individuals) {
      individuals.value = subBatches;
      individuals.markAsDirty();
    } else {
      await this.subBatchesService.saveAll(subBatches);
    }
  }

  /** With their individuals. What no table shows stays. */
  async removeSpecies(): Promise<void> {
    const { others } = splitTree(this.tree);
    await this.show(Object.assign(this.tree.clone(), { children: others }));
  }

  async removeIndividualsOf(groups: readonly BatchGroup[]): Promise<void> {
    const { individuals } = this.getTables();
    if (individuals) return individuals.deleteIndividualsOf(groups);
    const all = this.subBatchesService.value ?? [];
    const remaining = all.filter(
      ({ parentGroup }) => !groups.some((group) => Batch.equals(group, parentGroup)),
    );
    if (remaining.length < all.length) await this.subBatchesService.saveAll(remaining);
  }

  private async save<T extends Batch>(table: InMemoryMeasurementsTable<T>): Promise<void> {
    if (!table.dirty) return;
    if (this.getTables().hidden && !table.confirmEditCreate()) {
      // The other rows are as good as ever.
      await table.cancelOrDelete(undefined, table.editedRow!, true);
    }
    await table.save();
  }
}

export function sizeOf({ children }: Batch): CatchSize {
  return {
    species: children.length,
    individuals: BatchUtils.sumObservedIndividualCount(children),
  };
}
