/*
 * Covers the form group that the service builds and the validator that asks whether a code exists.
 * The group is built with or without a record and judged by its validity and value; the validator
 * is put on a lone control, whose errors are read once the answer is in.
 */
import { FormControl } from '@angular/forms';
import { TestBed } from '@angular/core/testing';
import { Referential, StatusIds } from '@core/model';
import { ReferentialValidatorService } from './referential.validator';
import { uniqueValidator } from './unique.validator';

describe('ReferentialValidatorService', () => {
  const build = (...args: Parameters<ReferentialValidatorService['getFormGroup']>) =>
    TestBed.inject(ReferentialValidatorService).getFormGroup(...args);

  it('asks for code, name, status and kind', () => {
    const { controls } = build();
    // Without a record the controls start as null, so the invalid ones are those with
    // `Validators.required`, in the order of the config.
    const required = Object.keys(controls).filter((name) => controls[name].invalid);
    expect(required).toEqual(['statusId', 'label', 'name', 'entityName']);
  });

  it('keeps the identifier 0 and the status 0', () => {
    // The config reads both zeros with `??`; with `||` they would become null, and the status
    // would fail as required.
    const record = Object.assign(new Referential(), {
      ...{ id: 0, label: 'OTB', name: 'Trawl', entityName: 'Gear' },
      statusId: StatusIds.DISABLE,
    });
    const form = build(record, { withDescription: false, withComments: false });
    expect(form.valid).toBe(true);
    expect(form.value).toMatchObject({ id: 0, statusId: 0 });
    expect(form.value).not.toHaveProperty('description');
    expect(form.value).not.toHaveProperty('comments');
  });
});

describe('uniqueValidator', () => {
  const check = async (exists: (value: string) => Promise<boolean>, value: string | null) => {
    const control = new FormControl(value, null, uniqueValidator(exists));
    // Creating the control starts the check. By default `waitFor` retries for one second, longer
    // than the typing pause of 500 ms.
    await vi.waitFor(() => expect(control.pending).toBe(false));
    return control.errors;
  };

  it('refuses a code that exists, and none when it could not ask', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    expect(await check(async () => true, 'OTB')).toEqual({ unique: true });
    // The callback would say true, but a blank value is never asked about.
    expect(await check(async () => true, '')).toBeNull();
    expect(await check(() => Promise.reject(new Error('offline')), 'OTB')).toBeNull();
  });
});
