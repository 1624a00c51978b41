import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormUpdateOptions } from '@core/form/child-form';
import { Referential, StatusList, StatusValue } from '@core/model';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { ValidatorService } from '@shared/table/validator.service';
import { DESCRIPTION_MAX_LENGTH, ReferentialValidatorService } from './referential.validator';
import { StatusLabelComponent } from './status-label.component';

/**
 * The head of every reference record: code, status, name, description and comments. The host binds its whole form group
 * and puts its own fields inside, which stand before the comments.
 */
@Component({
  selector: 'app-referential-form',
  templateUrl: './referential.form.html',
  styleUrl: './referential.form.scss',
  imports: [SharedModule, StatusLabelComponent],
  providers: [{ provide: ValidatorService, useExisting: ReferentialValidatorService }],
})
export class ReferentialForm extends AppForm<Referential> implements OnInit {
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showComments = true;
  /** Written into the form, whatever the record says. */
  @Input() entityName?: string;

  protected readonly descriptionMaxLength = DESCRIPTION_MAX_LENGTH;

  private statuses: readonly StatusValue[] = StatusList;

  constructor() {
    super(inject(ValidatorService).getRowValidator() ?? undefined);
  }

  /** What the user can choose from. */
  @Input()
  set statusList(statuses: readonly StatusValue[]) {
    this.statuses = statuses;
    this.markForCheck();
  }
  get statusList(): readonly StatusValue[] {
    return this.statuses;
  }

  override setValue(data: Referential | null | undefined, options?: FormUpdateOptions): void {
    void super.setValue(data, options);
    const control = this.form.get('entityName');
    if (control && this.entityName && control.value !== this.entityName) {
      control.setValue(this.entityName, options);
    }
  }
}
