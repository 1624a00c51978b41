import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AppForm } from './app-form';

interface Gear {
  label: string;
  size?: { mesh: number };
}

@Component({ template: '{{ error }}' })
class GearForm extends AppForm<Gear> {}

describe('AppForm', () => {
  function create(withGroup = true) {
    TestBed.configureTestingModule({
      providers: [{ provide: LocalSettingsService, useValue: {} }],
    });
    const fixture = TestBed.createComponent(GearForm);
    const form = fixture.componentInstance;
    if (withGroup) {
      form.form = new FormGroup({
        label: new FormControl('', Validators.required),
        size: new FormGroup({ mesh: new FormControl<number | null>(null) }),
      });
    }
    return { form, fixture };
  }

  it('stays disabled until its owner enables it', () => {
    const { form, fixture } = create();
    fixture.detectChanges();
    expect([form.enabled, form.form.enabled]).toEqual([false, false]);

    form.enable();
    expect([form.enabled, form.form.enabled]).toEqual([true, true]);
  });

  it('shows an error that its owner has found after the form was drawn', async () => {
    const { form, fixture } = create();
    await fixture.whenStable();
    form.error = 'Operations use this gear';
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toBe('Operations use this gear');
  });

  it('is filled from an entity without telling of a change', () => {
    const { form } = create();
    const changes = vi.fn();
    form.form.valueChanges.subscribe(changes);
    form.value = { label: 'OTB', size: { mesh: 80 } };

    expect(form.value).toEqual({ label: 'OTB', size: { mesh: 80 } });
    expect(changes).not.toHaveBeenCalled();
    expect(form.dirty).toBe(false);
  });

  it('submits only when valid, and shows the errors otherwise', () => {
    const { form } = create();
    const submitted = vi.fn();
    form.onSubmit.subscribe(submitted);
    const event = new Event('submit');

    form.doSubmit(event);
    expect(submitted).not.toHaveBeenCalled();
    expect(form.form.get('size.mesh')?.touched).toBe(true);

    form.value = { label: 'OTB' };
    form.doSubmit(event);
    expect(submitted).toHaveBeenCalledExactlyOnceWith(event);
  });

  it('is neither valid nor dirty before it has a group', () => {
    const { form } = create(false);
    expect(form).toMatchObject({ invalid: true, pending: true, empty: true, untouched: true });
    expect(form).toMatchObject({ valid: false, dirty: false });
  });
});
