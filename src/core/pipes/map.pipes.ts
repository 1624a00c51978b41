/*
 * Template lookups on records that may be missing: no map gives null, so a template can bind
 * before its data has come.
 */
import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { isNil } from '@core/functions';

type Map<V> = Readonly<Record<string | number, V>> | null | undefined;
type Key = string | number | null | undefined;

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'mapGet' })
export class MapGetPipe implements PipeTransform {
  transform<V>(map: Map<V>, key: Key | { key: Key }): V | null {
    // `typeof null` is 'object' as well, so `?.` is needed here for a null key.
    const name = typeof key === 'object' ? key?.key : key;
    // A key that the map lacks gives undefined, not null.
    return isNil(map) || isNil(name) ? null : map[name];
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'mapKeys' })
export class MapKeysPipe implements PipeTransform {
  transform(map: Map<unknown>): string[] | null {
    return map ? Object.keys(map) : null;
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'mapValues' })
export class MapValuesPipe implements PipeTransform {
  transform<V>(map: Map<V>): V[] | null {
    return map ? Object.values(map) : null;
  }
}
