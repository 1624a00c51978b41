/*
 * Checks the GraphQL documents in the application's code against the peer's schema, so that a
 * query the peer can't answer fails here. Each document becomes a test of its own, which expects
 * an empty list from faultsOf. A last test sends made-up sources down the same path, to prove that
 * faults are found at all.
 */
import { validate, type DocumentNode } from 'graphql';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { describe, expect, it } from 'vitest';
import { findDocuments, findMissingKeys } from './documents';
import { createSchema } from './schema';

const schema = createSchema();

function faultsOf(document: DocumentNode): string[] {
  const errors = validate(schema, document).map(({ message }) => message);
  return [...errors, ...findMissingKeys(schema, document)];
}

describe('the documents of the application', () => {
  // Read while tests are collected, because it.each needs the list by then.
  const documents = findDocuments(fileURLToPath(new URL('../src', import.meta.url)));

  it.each(documents)('$name', ({ document }) => expect(faultsOf(document)).toEqual([]));
});

it('finds documents that lack a fragment or a key of the cache', () => {
  const folder = mkdtempSync(join(tmpdir(), 'documents-'));
  const fragment = 'fragment Light on ReferentialVO { id entityName }';
  writeFileSync(
    join(folder, 'fragments.ts'),
    `export const Fragments = { light: gql\`${fragment}\` };`,
  );
  writeFileSync(
    join(folder, 'queries.ts'),
    `const good = gql\`{ metiers { ...Light } } \${Fragments.light}\`;
     const unknownParts = gql\`{ metiers { ...Light } } \${partsOf(good)}\`;
     const incomplete = gql\`{ metiers { ...Light } }\`;
     const keyless = gql\`{ metiers { id } }\`;`,
  );
  // The second takes its fragment from the spread, since a call names no template; the fourth
  // lacks only entityName.
  const faults = findDocuments(folder).map(({ document }) => faultsOf(document).length);
  rmSync(folder, { recursive: true });
  // The incomplete one lacks its fragment, and with it both keys.
  expect(faults).toEqual([0, 0, 3, 1]);
});
