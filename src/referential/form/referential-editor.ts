import { Directive, inject, OnInit, ViewChild } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { FormUpdateOptions } from '@core/form/child-form';
import { escapeHtml, escapeHtmlParameters, isNil } from '@core/functions';
import { Entity, EntitySource, StatusIds } from '@core/model';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { HistoryPageReference } from '@core/settings/local-settings';
import { entityNameKey } from '@referential/model/entity-name';
import { AppEntityEditorOptions } from '@shared/editor/entity-editor';
import { OnlineEditor } from './online-editor';
import { ReferentialForm } from './referential.form';
import { uniqueValidator } from './unique.validator';

/** What every record edited here has. */
export type Coded = Entity & { label?: string; name?: string; statusId?: number };

export interface CodedDataService<T> extends EditorDataService<T> {
  existsByLabel(label: string): Promise<boolean>;
}

/**
 * Base of the pages that edit one reference record. Its code must be new, and can't be changed once it is saved, because
 * other records may refer to it. The texts NEW.TITLE and EDIT.TITLE follow the option `i18nPrefix`.
 */
@Directive()
export abstract class ReferentialEditor<T extends Coded> extends OnlineEditor<T> implements OnInit {
  /** The head of the record, in the page's template: gets the form of the page, and saves it. */
  @ViewChild('referentialForm', { static: true }) readonly referentialForm!: ReferentialForm;

  protected readonly account = inject(AccountService);
  /** Name of the reference table. */
  protected abstract readonly entityName: string;

  private readonly codeValidator = uniqueValidator((code) => this.existsByLabel(this.toCode(code)));

  protected constructor(
    dataType: new () => T,
    protected override readonly dataService: CodedDataService<T>,
    options: AppEntityEditorOptions,
  ) {
    super(dataType, dataService, options);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { referentialForm } = this;
    referentialForm.form = this.form;
    referentialForm.debug = this.debug;
    referentialForm.entityName = this.entityName;
    this.follow(referentialForm.onSubmit, (event) => this.save(event));
  }

  override enable(options?: FormUpdateOptions): void {
    const code = this.form.controls['label'];
    // Enabled for a moment, the code of a saved record would be looked for, and found.
    code.setAsyncValidators(this.isNewData ? this.codeValidator : null);
    super.enable(options);
    if (!this.isNewData) code.disable(options);
  }

  protected canUserWrite(_data: T): boolean {
    return this.account.isSupervisor();
  }

  protected override async onNewEntity(data: T, _options?: DataServiceOptions): Promise<void> {
    data.statusId = StatusIds.ENABLE;
  }

  protected existsByLabel(code: string): Promise<boolean> {
    return this.dataService.existsByLabel(code);
  }

  /** How a new code is saved. */
  protected toCode(text: string): string {
    return text;
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<T>> {
    const code: string | null = this.form.controls['label'].value;
    return {
      ...(await super.getJsonValueToSave()),
      label: this.isNewData && code ? this.toCode(code) : code,
    } as EntitySource<T>;
  }

  protected registerForms(): void {
    this.addChildForm(this.referentialForm);
  }

  protected async computeTitle(data: T | null): Promise<string> {
    const { prefix } = this.i18nContext;
    if (isNil(data?.id)) return this.translate.instant(`${prefix}NEW.TITLE`);
    const { label, name } = data;
    return this.translate.instant(`${prefix}EDIT.TITLE`, escapeHtmlParameters({ label, name }));
  }

  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    const { label, name } = this.data!;
    return {
      ...(await super.computePageHistory(title)),
      title: escapeHtml(`${label} - ${name}`),
      subtitle: entityNameKey(this.entityName),
    };
  }
}
