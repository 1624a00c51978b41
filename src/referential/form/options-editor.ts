/*
 * Carries options between the map that a record holds and the rows of keys and values that the
 * form edits. After a load or a save, `showReferences` puts records in place of the texts that
 * refer to them, using the definitions prepared in the constructor. `setValue` turns the map into
 * rows, and `getJsonValueToSave` hands the rows back as the record's `properties`.
 */
import { Directive, inject, ViewChild } from '@angular/core';
import { FormFieldDefinition, FormFieldDefinitionMap } from '@core/form/form-field-definition';
import { EntitySource, EntityUtils, PropertyMap } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppEntityEditorOptions } from '@shared/editor/entity-editor';
import { PropertiesForm } from '@shared/forms/properties.form';
import { loadReferences, withSuggestions } from './option-references';
import { Coded, CodedDataService, ReferentialEditor } from './referential-editor';

/**
 * Base of the pages that edit a record with options, each in the field that its definition asks for. The page's template
 * holds the options' form.
 */
@Directive()
export abstract class OptionsEditor<
  T extends Coded & { properties: PropertyMap },
> extends ReferentialEditor<T> {
  @ViewChild(PropertiesForm, { static: true }) readonly optionsForm!: PropertiesForm;

  readonly propertyDefinitions: FormFieldDefinition[];

  protected readonly referentialRefs = inject(ReferentialRefService);

  protected constructor(
    dataType: new () => T,
    dataService: CodedDataService<T>,
    definitions: FormFieldDefinitionMap,
    options: AppEntityEditorOptions,
  ) {
    super(dataType, dataService, options);
    // Field initialisers run once `super` returns, so `referentialRefs` is set here, but not yet
    // while the base constructors run.
    this.propertyDefinitions = Object.values(definitions).map((definition) =>
      withSuggestions(definition, this.referentialRefs),
    );
  }

  override async confirmLeave(): Promise<boolean> {
    this.optionsForm.removeAllEmpty();
    return super.confirmLeave();
  }

  override async save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    // Comes before the base class saves: a row without key or value fails `Validators.required`,
    // such as the blank one that `AbstractSoftwarePage` adds when there are no options.
    this.optionsForm.removeAllEmpty();
    return super.save(event, options);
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

  protected setValue(data: T): void {
    // Kept apart from the head because `patchValue` on a form array adds no rows for surplus
    // entries.
    const { properties, ...head } = data.asObject();
    this.form.patchValue(head, { emitEvent: false });
    this.optionsForm.setValue(EntityUtils.getMapAsArray(properties as T['properties']));
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<T>> {
    // Spread last, so that the rows win over any `properties` in the base result.
    return { ...(await super.getJsonValueToSave()), properties: this.optionsForm.value };
  }

  private async showReferences(data: T): Promise<void> {
    const properties = await loadReferences(data.properties, this.propertyDefinitions);
    data.properties = properties as T['properties'];
  }
}
