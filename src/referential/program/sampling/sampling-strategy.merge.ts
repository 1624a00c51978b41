/*
 * Translates a stored strategy into the answers of the form and merges the answers back for
 * saving. Both directions work on a clone, so the loaded strategy stays as it was. Departments,
 * taxon names and places follow one pattern: blank rows are dropped, the rest is matched with the
 * stored entries, a match is reused with its id and details, and a row without one becomes a new
 * entry. Stored entries that no row matches fall out of the result, whose order is that of the
 * form. Periods and pmfms have rules of their own, which `writeEfforts` and `mergePmfms` apply.
 */
import { isNil, isNilOrBlank, isNotNil } from '@core/functions';
import { ReferentialUtils } from '@core/model';
import { ProgramPrivilegeIds } from '@core/model/model-constants';
import { AppliedStrategy, StrategyDepartment } from '@referential/model/applied-strategy';
import { Strategy } from '@referential/model/strategy';
import { TaxonNameStrategy } from '@referential/model/taxon-strategy';
import { matchParts } from '@referential/model/match-parts';
import { findShownPeriods, readEfforts, writeEfforts } from './quarterly-efforts';
import { SamplingChoices } from './sampling-choices';
import { kindOf, mergePmfms } from './sampling-pmfms';

/** Fills the form. It gets copies: what the user changes is not in the strategy before `mergeSampling`. */
export function readSampling(strategy: Strategy): SamplingChoices {
  const copy = strategy.clone();
  const shown = findShownPeriods(copy);
  const pmfmsOf = (kind: ReturnType<typeof kindOf>) =>
    (copy.pmfms ?? []).filter((entry) => kindOf(entry) === kind);
  // A strategy not yet saved gives undefined, an open question, rather than false, which would
  // read as a no.
  const isMeasured = (kind: 'SEX' | 'AGE') =>
    isNil(strategy.id) ? undefined : pmfmsOf(kind).length > 0;
  // Places go out without their periods. The numbers travel in `efforts` alone, so there is one
  // source for them when they are written back.
  return {
    label: copy.label,
    comments: copy.comments,
    analyticReference: copy.analyticReference,
    year: shown.year,
    departments: copy.departments,
    taxonNames: copy.taxonNames,
    locations: copy.appliedStrategies.map((place) =>
      AppliedStrategy.fromObject({ ...place.asObject(), appliedPeriods: undefined }),
    ),
    efforts: readEfforts(shown),
    weights: pmfmsOf('WEIGHT'),
    lengths: pmfmsOf('LENGTH'),
    maturities: pmfmsOf('MATURITY'),
    fractions: pmfmsOf('CALCIFIED_PART').map(({ fraction }) => fraction!),
    sex: isMeasured('SEX'),
    age: isMeasured('AGE'),
  };
}

/** The strategy to save: the loaded one, changed where the user has chosen something else. */
export function mergeSampling(loaded: Strategy, choices: SamplingChoices): Strategy {
  const strategy = loaded.clone();
  // Must come before `mergeLocations`: a place taken away takes its periods with it, and the shown
  // ones could no longer be moved to a remaining place.
  const shownPeriods = findShownPeriods(strategy);
  renameStrategy(strategy, choices.label);
  strategy.comments = choices.comments;
  strategy.analyticReference = choices.analyticReference;
  strategy.departments = mergeDepartments(strategy, choices.departments);
  strategy.taxonNames = mergeTaxonNames(strategy, choices.taxonNames);
  strategy.appliedStrategies = mergeLocations(strategy, choices.locations);
  // Needs the merged places, since the periods are written into them.
  writeEfforts(shownPeriods, strategy.appliedStrategies, choices.year, choices.efforts);
  strategy.pmfms = mergePmfms(strategy, choices);
  return strategy;
}

/** Name and description follow the code, unless someone has given others. */
function renameStrategy(strategy: Strategy, label: string | undefined): void {
  // The former code has to be read before it is overwritten, as name and description are compared
  // with it. If AUCTION-2027 becomes 2027-BIO-0001, a name AUCTION-2027 changes too, but a
  // description 'Soles of the bay' stays.
  const { label: former, name, description } = strategy;
  if (label === former) return;
  const follows = (text: string | undefined) => isNilOrBlank(text) || text === former;
  strategy.label = label;
  if (follows(name)) strategy.name = label;
  if (follows(description)) strategy.description = label;
}

/** Those listed before keep their rights. */
function mergeDepartments(
  { id: strategyId, departments }: Strategy,
  choices: StrategyDepartment[],
): StrategyDepartment[] {
  const chosen = choices.filter(({ department }) => ReferentialUtils.isNotEmpty(department));
  const isSame = (a: StrategyDepartment, b: StrategyDepartment) =>
    ReferentialUtils.equals(a.department, b.department);
  // A department may be listed more than once with different privileges or locations. The full
  // comparison therefore stands before the one by department alone, which serves rows that carry
  // no rights.
  const matches = matchParts(departments, chosen, [
    (a, b) =>
      isSame(a, b) &&
      ReferentialUtils.equals(a.privilege, b.privilege) &&
      ReferentialUtils.equals(a.location, b.location),
    isSame,
  ]);
  const privilege = { id: ProgramPrivilegeIds.OBSERVER, entityName: 'ProgramPrivilege' };
  // A match returns the stored entry, not the row, so a privilege set in the row is not taken
  // over.
  return chosen.map(
    (choice) =>
      matches.get(choice) ??
      StrategyDepartment.fromObject({ strategyId, department: choice.department, privilege }),
  );
}

function mergeTaxonNames(
  { id: strategyId, taxonNames }: Strategy,
  choices: TaxonNameStrategy[],
): TaxonNameStrategy[] {
  const chosen = choices.filter(({ taxonName }) => ReferentialUtils.isNotEmpty(taxonName));
  const matches = matchParts(taxonNames, chosen, [
    (a, b) => ReferentialUtils.equals(a.taxonName, b.taxonName),
  ]);
  // A stored name keeps its priority level, say 2, whatever the row holds; level 1 is the default
  // for new names.
  return chosen.map(
    (choice) =>
      matches.get(choice) ??
      TaxonNameStrategy.fromObject({
        strategyId,
        priorityLevel: choice.priorityLevel ?? 1,
        taxonName: choice.taxonName,
      }),
  );
}

/** A row in which another place was chosen keeps its periods. */
function mergeLocations(
  { id: strategyId, appliedStrategies }: Strategy,
  choices: AppliedStrategy[],
): AppliedStrategy[] {
  const chosen = choices.filter(({ location }) => ReferentialUtils.isNotEmpty(location));
  // The id comes first, so a row whose place was changed still finds its entry. A place removed
  // and chosen again has no id and is found by its location.
  const matches = matchParts(appliedStrategies, chosen, [
    (a, b) => isNotNil(b.id) && a.id === b.id,
    (a, b) => ReferentialUtils.equals(a.location, b.location),
  ]);
  return chosen.map((choice) => {
    const place = matches.get(choice) ?? AppliedStrategy.fromObject({ strategyId });
    // An equal location is left alone, so the stored reference is not swapped for the one of the
    // form.
    if (!ReferentialUtils.equals(place.location, choice.location)) place.location = choice.location;
    return place;
  });
}
