import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { DataServiceOptions } from '@core/services/data-service';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { Software } from './software';

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Reads and saves the options of one program that works with the server. */
@Injectable({ providedIn: 'root' })
export class SoftwareService<T extends Software = Software> extends BaseGraphqlService {
  load(_id: number, _options?: DataServiceOptions): Promise<T | undefined> {
    return soon();
  }
  existsByLabel(_label: string): Promise<boolean> {
    return soon();
  }
  save(_entity: T): Promise<T> {
    return soon();
  }
  delete(_entity: T): Promise<never> {
    throw new Error('Not implemented yet!');
  }
  listenChanges(_id: number): Observable<T> {
    return soon();
  }
}
