import { MatSelectModule } from '@angular/material/select';
import { SelectTyping } from '@shared/fields/select-typing.directive';

/** What a template with a `mat-select` needs. */
export const SELECT_IMPORTS = [MatSelectModule, SelectTyping] as const;
