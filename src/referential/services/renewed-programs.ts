import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

/** Labels of programs that the server had changed, and that have just taken the place of those kept on the device. */
@Injectable({ providedIn: 'root' })
export class RenewedPrograms extends Subject<string> {}
