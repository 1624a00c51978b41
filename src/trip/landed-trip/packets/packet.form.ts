import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { ErrorStateMatcher } from '@angular/material/core';
import { Platform } from '@ionic/angular';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNil, roundTwoDecimals, selectOnClick } from '@core/functions';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { Packet } from '@trip/model/packet';
import { PACKET_INDEXES, PacketComposition } from '@trip/model/packet-composition';
import { speciesShares } from '@trip/model/packet-sales';
import { PacketUtils } from '@trip/model/packet-utils';
import { PacketValidatorService } from './packet-validator.service';

/** How many packets there are, what some of them weigh, and which species they hold. */
@Component({
  selector: 'app-packet-form',
  templateUrl: './packet.form.html',
  styleUrl: './packet.form.scss',
  imports: [SharedModule],
})
export class PacketForm extends AppForm<Packet> implements OnInit {
  /** Its species are suggested, else all commercial ones. */
  @Input() program?: string | null;
  @Input({ transform: booleanAttribute }) mobile = inject(Platform).is('mobile');
  @Input({ transform: booleanAttribute }) showError = true;

  /** The line whose species takes the focus. */
  compositionFocusIndex = -1;

  protected readonly indexes = PACKET_INDEXES;
  /** For what follows from other fields: these say what is missing. */
  protected readonly neverWrong: ErrorStateMatcher = { isErrorState: () => false };
  protected readonly selectInputContent = selectOnClick;
  private readonly programs = inject(ProgramRefService);
  private readonly helper: FormArrayHelper<PacketComposition>;
  /** Of packets that were never weighed: nothing says better what they weigh. */
  private storedWeight?: number | null;
  private weighing = '';

  constructor() {
    const validator = inject(PacketValidatorService);
    super(validator.getFormGroup(null, { withComposition: true }));
    this.helper = new FormArrayHelper(
      this.compositionsFormArray,
      (line) => validator.getCompositionControl(line),
      PacketUtils.isPacketCompositionEquals,
      PacketUtils.isPacketCompositionEmpty,
      { validators: validator.getDefaultCompositionValidators() },
    );
    this.follow(this.form.valueChanges, () => this.compute());
  }

  get compositionsFormArray(): FormArray<FormGroup> {
    return this.form.controls['composition'] as FormArray<FormGroup>;
  }

  /** A weighed packet without a share of a species has none of it. */
  override get value(): Packet {
    const { packet } = this;
    const weighed = PACKET_INDEXES.filter((index) => packet[`sampledWeight${index}`]);
    packet.composition.forEach((line, position) => {
      line.rankOrder = position + 1;
      weighed.forEach((index) => (line[`ratio${index}`] ??= 0));
    });
    return packet;
  }
  override set value(packet: Packet) {
    this.setValue(packet);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerAutocompleteField('taxonGroup', {
      suggestFn: (value, options?: { searchAttribute?: string } | null) =>
        this.suggestTaxonGroups(value, options),
      class: 'min-width-large',
    });
  }

  override setValue(packet: Packet | null | undefined): void {
    if (!packet) return;
    const composition = packet.composition.length ? packet.composition : [new PacketComposition()];
    this.helper.resize(composition.length);
    super.setValue(Object.assign(packet.clone(), { composition }));
    const isWeighed = PACKET_INDEXES.some((index) => packet[`sampledWeight${index}`]);
    this.storedWeight = isWeighed ? null : packet.weight;
    // A stored weight stays until something is counted or weighed again.
    const isMissing = isNil(packet.weight) && !isNil(packet.number);
    this.weighing = isMissing ? '' : this.describeWeighing();
    this.compute();
    this.markForCheck();
  }

  suggestTaxonGroups(
    value: unknown,
    options?: { searchAttribute?: string } | null,
  ): ReturnType<ProgramRefService['suggestTaxonGroups']> {
    const { searchAttribute } = options ?? {};
    return this.programs.suggestTaxonGroups(value, { program: this.program, searchAttribute });
  }

  /** Only behind a line with a species. */
  addComposition(): void {
    this.helper.add();
    if (!this.mobile) this.compositionFocusIndex = this.helper.size() - 1;
    this.markForCheck();
  }

  /** The last line left is only emptied. */
  removeComposition(index: number): void {
    this.helper.removeAt(index);
    this.markForCheck();
  }

  /** The mean packet, as it is shown, times their number. */
  computeTotalWeight(): void {
    const { packet } = this;
    const weights = PACKET_INDEXES.map((index) => packet[`sampledWeight${index}`] ?? 0).filter(
      (weight) => weight > 0,
    );
    const mean = roundTwoDecimals(
      weights.reduce((sum, weight) => sum + weight, 0) / weights.length,
    );
    const weight = weights.length ? mean * (packet.number ?? 0) : (this.storedWeight ?? 0);
    this.show(this.form, 'weight', roundTwoDecimals(weight));
  }

  /** What the shares of all species add up to in each weighed packet. */
  computeSampledRatios(): void {
    const { composition } = this.packet;
    for (const index of PACKET_INDEXES) {
      const sum = composition.reduce((all, line) => all + (line[`ratio${index}`] ?? 0), 0);
      this.show(this.form, `sampledRatio${index}`, sum || null);
    }
  }

  computeTaxonGroupWeight(): void {
    const { packet } = this;
    speciesShares(packet).forEach((share, index) => {
      const weight = roundTwoDecimals(share * (packet.weight ?? 0));
      this.show(this.compositionsFormArray.at(index), 'weight', weight);
    });
  }

  private get packet(): Packet {
    return this.form.getRawValue() as Packet;
  }

  private compute(): void {
    const weighing = this.describeWeighing();
    if (weighing !== this.weighing) {
      this.weighing = weighing;
      this.computeTotalWeight();
    }
    this.computeSampledRatios();
    this.computeTaxonGroupWeight();
  }

  private describeWeighing(): string {
    const { packet } = this;
    return JSON.stringify([
      packet.number,
      ...PACKET_INDEXES.map((index) => packet[`sampledWeight${index}`]),
    ]);
  }

  private show(group: FormGroup, name: string, value: number | null): void {
    group.controls[name].setValue(value, { emitEvent: false });
  }
}
