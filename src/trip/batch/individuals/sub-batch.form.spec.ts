import { ComponentFixture, TestBed } from '@angular/core/testing';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { SubBatch } from '@trip/model/sub-batch';
import {
  CARAPACE,
  COD,
  DISCARDED,
  individual,
  LANDED,
  LENGTH,
  LOBSTER,
  provideIndividuals,
  QV_PMFM,
  REASON,
  SORTING,
  taxonName,
} from './individuals.fixtures';
import { SubBatchForm } from './sub-batch.form';

describe('The form of an individual', () => {
  let fixture: ComponentFixture<SubBatchForm>;
  let form: SubBatchForm;

  async function open(value: SubBatch, inputs: Partial<SubBatchForm> = {}): Promise<void> {
    fixture = TestBed.createComponent(SubBatchForm);
    form = fixture.componentInstance;
    const all = { programLabel: 'SEA', qvPmfm: QV_PMFM, availableParents: [COD, LOBSTER] };
    Object.assign(form, all, inputs);
    form.enable();
    form.value = value;
    await settle();
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    await form.ready();
    fixture.changeDetectorRef.markForCheck();
    await fixture.whenStable();
  }

  const measure = (id: number) => form.measurementValuesForm.get(String(id))!;

  function type(path: string | (string | number)[], value: unknown): void {
    const control = form.form.get(path)!;
    control.markAsDirty();
    control.setValue(value);
  }

  function press(name: string): void {
    const input = fixture.nativeElement.querySelector(name) as HTMLElement;
    input.focus();
    const init = { key: 'Enter', bubbles: true, cancelable: true };
    input.dispatchEvent(new KeyboardEvent('keydown', init));
  }

  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    TestBed.configureTestingModule({ providers: provideIndividuals() });
  });

  it('asks for the part of the species though the program does not, and gives it back as it was stored', async () => {
    await open(individual(3, { id: 8, measurementValues: { ...LANDED, [LENGTH]: '41' } }));
    expect(measure(SORTING).value).toMatchObject({ id: 190 });
    type('comments', 'torn');
    expect(form.value).toMatchObject({ id: 8, comments: 'torn', parentGroup: COD });
    expect(form.value.measurementValues).toEqual({ [SORTING]: '190', [LENGTH]: '41' });
    type(['measurementValues', SORTING], null);
    expect(form.valid).toBe(false);
  });

  it('keeps the reason of a discard until the user lands the fish', async () => {
    await open(
      individual(3, { measurementValues: { ...DISCARDED, [REASON]: '7', [LENGTH]: '9' } }),
    );
    form.disable();
    form.enable();
    expect([measure(REASON).enabled, measure(REASON).value?.id]).toEqual([true, 7]);
    type(['measurementValues', REASON], null);
    expect(form.valid).toBe(false);
    type(['measurementValues', SORTING], QV_PMFM.qualitativeValues![0]);
    expect([measure(REASON).enabled, form.valid]).toEqual([false, true]);
  });

  it('opens what is measured on another species at once, and keeps what was typed before', async () => {
    await open(individual(3, { measurementValues: LANDED }), { showTaxonName: true });
    type(['measurementValues', LENGTH], 41);
    expect([measure(CARAPACE).disabled, form.form.get('taxonName')!.value]).toEqual([true, null]);
    type('parentGroup', LOBSTER);
    expect([measure(CARAPACE).enabled, measure(LENGTH).value]).toEqual([true, 41]);
    await settle();
    expect(form.taxonNames).toHaveLength(2);
    type('parentGroup', COD);
    await settle();
    expect(form.form.get('taxonName')!.value).toEqual(taxonName(11));
  });

  it('asks for what is limited to a scientific name only of individuals with that name', async () => {
    const claws = { id: 83, type: 'integer', isMandatory: true, referenceTaxonIds: [21] };
    const pmfms = [DenormalizedPmfmStrategy.fromObject(claws as never)];
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockResolvedValue(pmfms);
    await open(individual(3, { parentGroup: LOBSTER, measurementValues: LANDED }), {
      showTaxonName: true,
    });
    for (const [referenceTaxonId, isAsked] of [21, 22, 21].map((id) => [id, id === 21])) {
      type('taxonName', { id: referenceTaxonId, referenceTaxonId });
      expect([measure(83).enabled, form.valid]).toEqual([isAsked, !isAsked]);
    }
  });

  it('forgets the name of a species that was corrected in the catch', async () => {
    const next = individual(3, { taxonName: taxonName(11), measurementValues: LANDED });
    await open(next, { showTaxonName: true });
    const { parentGroup, taxonName: name } = form.form.controls;
    form.availableParents = [COD.clone(), LOBSTER];
    expect(name.value).toEqual(taxonName(11));
    const corrected = Object.assign(COD.clone(), { taxonGroup: LOBSTER.taxonGroup });
    form.availableParents = [corrected, LOBSTER];
    expect([parentGroup.value, name.value]).toEqual([corrected, null]);
    expect(measure(CARAPACE).enabled).toBe(true);
  });

  it('keeps a recorded name that the species has lost, and offers it on a phone', async () => {
    const stored = individual(3, { taxonName: taxonName(99), measurementValues: LANDED });
    await open(stored, { showTaxonName: true, mobile: true, freezeTaxonName: false });
    form.disable();
    form.enable();
    await settle();
    expect(form.value.taxonName?.id).toBe(99);
    const names = fixture.nativeElement.querySelectorAll('.taxon-names [aria-pressed]');
    expect(Array.from(names, (name) => (name as Element).textContent!.trim())).toEqual([
      'name 11',
      'name 99',
    ]);
  });

  it('leads from its button to the length while nothing is typed, and to what is wrong after that', async () => {
    await open(individual(3, { measurementValues: LANDED }), { isNew: true });
    const element: HTMLElement = fixture.nativeElement;
    const add = element.querySelector<HTMLElement>('.end ion-button')!;
    measure(LENGTH).markAsTouched();
    add.click();
    expect(element.querySelector('app-pmfm-field input[inputmode]')).toBe(document.activeElement);
    expect(measure(LENGTH).touched).toBe(false);
    type('comments', 'torn');
    add.click();
    expect(measure(LENGTH).touched).toBe(true);
  });

  it('submits a landed fish by Enter on its length, which is its last open field', async () => {
    await open(individual(3, { measurementValues: LANDED }));
    const submitted = vi.fn();
    form.onSubmit.subscribe(submitted);
    press('app-pmfm-field input[inputmode]');
    expect(submitted).not.toHaveBeenCalled();
    type(['measurementValues', LENGTH], 41);
    press('mat-autocomplete-field input');
    expect(submitted).not.toHaveBeenCalled();
    press('app-pmfm-field input[inputmode]');
    expect(submitted).toHaveBeenCalledTimes(1);
  });
});
