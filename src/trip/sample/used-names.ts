import { FormGroup } from '@angular/forms';
import { distinctUntilChanged, map, merge, Observable, skip, startWith } from 'rxjs';
import { getPropertyByPath, isNilOrBlank } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { Sample } from '@trip/model/sample';

/**
 * While a sample is typed: the label or tag that another one has already, and nothing once it is corrected. It is no
 * error, since the other one may be wrong.
 */
export function followUsedNames(
  form: FormGroup,
  listOthers: () => Partial<Sample>[],
): Observable<string | undefined> {
  const paths = ['label', `measurementValues.${PmfmIds.TAG_ID}`].filter((path) => form.get(path));
  const findUsedName = () => {
    const others = listOthers();
    const isUsed = (path: string) => {
      const name = normalize(form.get(path)!.value);
      return !!name && others.some((other) => normalize(getPropertyByPath(other, path)) === name);
    };
    const path = paths.find(isUsed);
    return path && String(form.get(path)!.value);
  };
  return merge(...paths.map((path) => form.get(path)!.valueChanges)).pipe(
    map(findUsedName),
    startWith(undefined),
    distinctUntilChanged(),
    skip(1),
  );
}

function normalize(name: unknown): string | undefined {
  return isNilOrBlank(name) ? undefined : String(name).trim().toUpperCase();
}
