import { Directive, inject, ViewChild } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { Software } from '@core/config/software';
import { EntitySource, EntityUtils } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppEntityEditorOptions } from '@shared/editor/entity-editor';
import { FormFieldDefinition, FormFieldDefinitionMap } from '@core/form/form-field-definition';
import { PropertiesForm } from '@shared/forms/properties.form';
import { loadReferences, withSuggestions } from './option-references';
import { ReferentialEditor } from './referential-editor';
import { SoftwareValidatorService } from './software.validator';

export interface SoftwareDataService<T> extends EditorDataService<T> {
  existsByLabel(label: string): Promise<boolean>;
}

/**
 * Base of the pages that edit a program that works with the server: its code, status and name, and its options, each in
 * the field that its definition asks for. The page's template holds the options' form.
 */
@Directive()
export abstract class AbstractSoftwarePage<T extends Software> extends ReferentialEditor<T> {
  @ViewChild(PropertiesForm, { static: true }) readonly optionsForm!: PropertiesForm;

  readonly form: FormGroup;
  readonly propertyDefinitions: FormFieldDefinition[];

  protected readonly entityName = 'Software';
  protected readonly platform = inject(PlatformService);
  private readonly referentialRefs = inject(ReferentialRefService);

  /** @param extraDefinitions a member named as one of the core definitions replaces that one */
  protected constructor(
    dataType: new () => T,
    protected override readonly dataService: SoftwareDataService<T>,
    validatorService: SoftwareValidatorService,
    extraDefinitions?: FormFieldDefinitionMap | null,
    options?: AppEntityEditorOptions,
  ) {
    super(dataType, dataService, { i18nPrefix: 'CONFIGURATION.', ...options });
    this.form = validatorService.getFormGroup();
    this.propertyDefinitions = Object.values({ ...CoreConfigOptions, ...extraDefinitions }).map(
      (definition) => withSuggestions(definition, this.referentialRefs),
    );
  }

  get propertiesForm(): FormArray {
    return this.form.controls['properties'] as FormArray;
  }

  override async loadFromRoute(): Promise<void> {
    await this.platform.ready();
    await super.loadFromRoute();
  }

  override async confirmLeave(): Promise<boolean> {
    this.optionsForm.removeAllEmpty();
    return super.confirmLeave();
  }

  override async save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    this.optionsForm.removeAllEmpty();
    return super.save(event, options);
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

  protected override registerForms(): void {
    this.addChildForms([this.referentialForm, this.optionsForm]);
  }

  protected override async onEntityLoaded(data: T): Promise<void> {
    await this.showReferences(data);
  }

  protected override async onEntitySaved(data: T): Promise<void> {
    await this.showReferences(data);
  }

  protected canUserWrite(_data: T): boolean {
    return this.account.isAdmin();
  }

  protected existsByLabel(code: string): Promise<boolean> {
    return this.dataService.existsByLabel(code);
  }

  protected setValue(data: T): void {
    const { properties, ...head } = data.asObject();
    this.form.patchValue(head, { emitEvent: false });
    this.optionsForm.setValue(EntityUtils.getMapAsArray(properties as T['properties']));
    if (this.propertiesForm.length === 0) this.optionsForm.add();
    this.markAsPristine();
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<T>> {
    return { ...(await super.getJsonValueToSave()), properties: this.optionsForm.value };
  }

  private async showReferences(data: T): Promise<void> {
    const properties = await loadReferences(data.properties, this.propertyDefinitions);
    data.properties = properties as T['properties'];
  }
}
