/*
 * Draws the form component with its real template and validator, and checks it from outside: by
 * its value, its submit event and the elements on the page. `show` gives each test a component
 * that has been through one change detection.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { Referential } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ReferentialForm } from './referential.form';
import { ReferentialValidatorService } from './referential.validator';

describe('ReferentialForm', () => {
  function show() {
    TestBed.configureTestingModule({
      providers: [provideTranslateService(), { provide: LocalSettingsService, useValue: {} }],
    });
    const fixture = TestBed.createComponent(ReferentialForm);
    fixture.detectChanges();
    return { fixture, form: fixture.componentInstance, element: fixture.nativeElement };
  }

  it('holds the kind that its host names, whatever the record says', () => {
    const { form } = show();
    // Comes before `setValue`, which reads it to replace the record's 'Parameter' by 'Pmfm'.
    form.entityName = 'Pmfm';
    form.setValue(Object.assign(new Referential(), { label: 'AGE', entityName: 'Parameter' }));
    expect(form.form.value).toMatchObject({ label: 'AGE', entityName: 'Pmfm' });
  });

  it('shows what is missing instead of submitting it', async () => {
    const { form, element, fixture } = show();
    const submitted = vi.fn();
    form.onSubmit.subscribe(submitted);
    // Angular does not validate disabled controls, so errors can be expected only once the form is
    // enabled.
    form.enable();
    element.querySelector('form').dispatchEvent(new Event('submit'));
    await fixture.whenStable();
    expect(submitted).not.toHaveBeenCalled();
    // Four empty controls are required, but the head has no field for `entityName`: messages are
    // left for code, name and status.
    expect(element.querySelectorAll('mat-error')).toHaveLength(3);
  });

  it('leaves out the fields that its group does not have', async () => {
    const { form, element, fixture } = show();
    // One for the description, one for the comments.
    expect(element.querySelectorAll('textarea')).toHaveLength(2);
    form.form = TestBed.inject(ReferentialValidatorService).getFormGroup(null, {
      withDescription: false,
      withComments: false,
    });
    // The group was set on the instance and not through a binding, which would have marked the
    // view by itself.
    fixture.changeDetectorRef.markForCheck();
    await fixture.whenStable();
    expect(element.querySelectorAll('textarea')).toHaveLength(0);
  });
});
