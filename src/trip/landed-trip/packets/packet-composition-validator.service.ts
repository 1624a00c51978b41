import { Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';
import { PACKET_INDEXES, PacketComposition } from '@trip/model/packet-composition';

const PERCENT = [SharedValidators.integer, Validators.min(0), Validators.max(100)];

/** What a packet holds of one species. */
@Injectable({ providedIn: 'root' })
export class PacketCompositionValidatorService extends DataEntityValidatorService<PacketComposition> {
  override getFormGroupConfig(
    line?: PacketComposition | null,
    options?: DataEntityValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(line, options),
      __typename: [PacketComposition.TYPENAME],
      rankOrder: [line?.rankOrder ?? null],
      taxonGroup: [line?.taxonGroup ?? null, [Validators.required, SharedValidators.entity]],
      weight: [line?.weight ?? null],
      ...Object.fromEntries(
        PACKET_INDEXES.map((index) => [
          `ratio${index}`,
          [line?.[`ratio${index}`] ?? null, PERCENT],
        ]),
      ),
    };
  }
}
