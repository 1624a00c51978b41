import { Directive, inject } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { Software } from '@core/config/software';
import { appError } from '@core/functions';
import { EntitySource } from '@core/model';
import { FormFieldDefinition, FormFieldDefinitionMap } from '@core/form/form-field-definition';
import { PlatformService } from '@core/platform/platform.service';
import { AppEntityEditorOptions } from '@shared/editor/entity-editor';
import { OptionsEditor } from './options-editor';
import { CodedDataService } from './referential-editor';
import { SoftwareValidatorService } from './software.validator';

/** Base of the pages that edit a program that works with the server: its code, status and name, and its options. */
@Directive()
export abstract class AbstractSoftwarePage<T extends Software> extends OptionsEditor<T> {
  readonly form: FormGroup;

  protected readonly entityName = 'Software';
  protected readonly platform = inject(PlatformService);

  /** @param extraDefinitions a member named as one of the core definitions replaces that one */
  protected constructor(
    dataType: new () => T,
    dataService: CodedDataService<T>,
    validatorService: SoftwareValidatorService,
    extraDefinitions?: FormFieldDefinitionMap | null,
    options?: AppEntityEditorOptions,
  ) {
    const definitions = { ...CoreConfigOptions, ...extraDefinitions };
    super(dataType, dataService, definitions, { i18nPrefix: 'CONFIGURATION.', ...options });
    this.form = validatorService.getFormGroup();
  }

  get propertiesForm(): FormArray {
    return this.form.controls['properties'] as FormArray;
  }

  override async loadFromRoute(): Promise<void> {
    await this.platform.ready();
    await super.loadFromRoute();
  }

  getPropertyDefinition(index: number): FormFieldDefinition | undefined {
    return this.optionsForm.getDefinitionAt(index);
  }

  /** To be called when a row has another key. */
  updatePropertyDefinition(index: number): FormFieldDefinition | undefined {
    return this.optionsForm.updateDefinitionAt(index);
  }

  removePropertyAt(index: number): void {
    this.optionsForm.removeAt(index);
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<T>> {
    this.checkAdministrators();
    return super.getJsonValueToSave();
  }

  /** The option names a profile of the server. With one that nobody has, nobody could correct it. */
  private checkAdministrators(): void {
    const { key, defaultValue } = CoreConfigOptions.PROFILE_ADMIN_LABEL;
    const profile = this.optionsForm.value.find((option) => option.key === key)?.value;
    const label = String(profile ?? defaultValue);
    const isChanged = label !== (this.data?.properties[key] ?? defaultValue);
    if (isChanged && !this.account.account?.profiles.includes(label)) {
      throw appError('SAVE_CONFIG_ERROR', 'CONFIGURATION.ERROR.NO_ADMINISTRATOR');
    }
  }

  protected override canUserWrite(_data: T): boolean {
    return this.account.isAdmin();
  }

  protected override setValue(data: T): void {
    super.setValue(data);
    if (this.propertiesForm.length === 0) this.optionsForm.add();
    this.markAsPristine();
  }
}
