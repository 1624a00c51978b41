import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  getNamedType,
  Kind,
  parse,
  TypeInfo,
  visit,
  visitWithTypeInfo,
  type DefinitionNode,
  type DocumentNode,
  type FragmentDefinitionNode,
  type GraphQLSchema,
  type SelectionSetNode,
} from 'graphql';
import ts from 'typescript';

interface Template {
  file: string;
  /** Where other files find it: "ReferentialFragments.location". */
  address: string;
  text: string;
  /** Addresses of the templates put into this one; null where the code does not tell. */
  parts: (string | null)[];
}

/** Every gql`…` of the application's code, tests and their fixtures left out. */
function findTemplates(folder: string): Template[] {
  const sources = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !/[.-](spec|fixture)\.ts$/.test(file))
    .map((file) => ({ file, text: readFileSync(join(folder, file), 'utf8') }));
  const shared = sources.flatMap(({ text }) => textsOf(text, 'export const'));
  return sources
    .filter(({ text }) => text.includes('gql`'))
    .flatMap(({ file, text }) =>
      templatesOf(file, withTexts(text, new Map([...shared, ...textsOf(text, 'const')]))),
    );
}

/** Constants with a text that stands in several templates. */
function textsOf(source: string, begin: string): [string, string][] {
  const constants = new RegExp(`^${begin} ([A-Z_]+) =\\s*(['\`])([^'\`]*)\\2;`, 'gm');
  return [...source.matchAll(constants)].map(([, name, , text]) => [name, text]);
}

function withTexts(source: string, texts: Map<string, string>): string {
  const whole = source.replace(/\$\{([A-Z_]+)\}/g, (part, name) => texts.get(name) ?? part);
  return whole === source ? source : withTexts(whole, texts);
}

function templatesOf(file: string, text: string): Template[] {
  const source = ts.createSourceFile(file, text, ts.ScriptTarget.Latest, true);
  const found: Template[] = [];
  const search = (node: ts.Node): void => {
    if (ts.isTaggedTemplateExpression(node) && node.tag.getText() === 'gql') {
      found.push({ file, address: addressOf(node), ...contentOf(node.template) });
    }
    ts.forEachChild(node, search);
  };
  search(source);
  return found;
}

function contentOf(template: ts.TemplateLiteral): Pick<Template, 'text' | 'parts'> {
  if (ts.isNoSubstitutionTemplateLiteral(template)) return { text: template.text, parts: [] };
  const spans = template.templateSpans;
  return {
    text: [template.head.text, ...spans.map(({ literal }) => literal.text)].join('\n'),
    parts: spans.map(({ expression }) => {
      const path = expression.getText().replace(/^this\./, '');
      return /^[\w$.]+$/.test(path) ? path : null;
    }),
  };
}

/** The names of the constant and of the properties in which a template stands. */
function addressOf(node: ts.Node): string {
  const names: string[] = [];
  for (let { parent } = node; parent; parent = parent.parent) {
    if (
      ts.isPropertyAssignment(parent) ||
      ts.isVariableDeclaration(parent) ||
      ts.isPropertyDeclaration(parent)
    ) {
      names.unshift(parent.name.getText());
    }
  }
  return names.join('.');
}

/**
 * The operations of the application, each with the fragments that its template puts in. Where the code does not tell
 * which these are, the operation gets the fragments that it spreads, wherever they are written.
 */
export function findDocuments(folder: string): { name: string; document: DocumentNode }[] {
  const templates = findTemplates(folder);
  const definitions = new Map(templates.map((item) => [item, definitionsOf(item)]));
  const fragments = [...definitions.values()].flat().filter(isFragment);

  return templates
    .filter((template) => definitions.get(template)!.some((node) => !isFragment(node)))
    .map((template) => {
      const { parts, isComplete } = withParts(template, templates);
      const own = uniqueByName(parts.flatMap((part) => definitions.get(part)!));
      return {
        name: `${template.file} ${template.address}`,
        document: {
          kind: Kind.DOCUMENT,
          definitions: isComplete ? own : withSpreads(own, fragments),
        },
      };
    });
}

/** None in a template that only gathers others. */
function definitionsOf({ text }: Template): readonly DefinitionNode[] {
  return text.trim() ? parse(text).definitions : [];
}

function isFragment(node: DefinitionNode): node is FragmentDefinitionNode {
  return node.kind === Kind.FRAGMENT_DEFINITION;
}

/** A template and all that is put into it, directly or through another one. */
function withParts(
  template: Template,
  all: Template[],
): { parts: Template[]; isComplete: boolean } {
  const found = new Set([template]);
  let isComplete = true;
  for (const { parts } of found) {
    for (const address of parts) {
      const named = all.filter((other) => other.address === address);
      if (!named.length) isComplete = false;
      named.forEach((other) => found.add(other));
    }
  }
  return { parts: [...found], isComplete };
}

/** The GraphQL client, too, sends a fragment once that was put in twice. */
function uniqueByName(nodes: DefinitionNode[]): DefinitionNode[] {
  const names = new Set<string>();
  return nodes.filter((node) => {
    if (!isFragment(node)) return true;
    const isNew = !names.has(node.name.value);
    names.add(node.name.value);
    return isNew;
  });
}

function withSpreads(own: DefinitionNode[], fragments: FragmentDefinitionNode[]): DefinitionNode[] {
  const found = new Set(own);
  for (const definition of found) {
    visit(definition, {
      FragmentSpread({ name }) {
        const isHeld = [...found].some(
          (node) => isFragment(node) && node.name.value === name.value,
        );
        const fragment = fragments.find((node) => node.name.value === name.value);
        if (fragment && !isHeld) found.add(fragment);
      },
    });
  }
  return [...found];
}

/** Types that the client's cache tells apart by these two fields: without them it refuses the whole answer. */
const KEYED_TYPES = [
  'LocationVO',
  'MeasurementVO',
  'MetierVO',
  'PmfmVO',
  'ReferentialVO',
  'TaxonGroupVO',
  'TaxonNameVO',
];
const KEY_FIELDS = ['id', 'entityName'];

/** Selections of records that lack a field by which the client's cache knows them. */
export function findMissingKeys(schema: GraphQLSchema, document: DocumentNode): string[] {
  const missing: string[] = [];
  const types = new TypeInfo(schema);
  const fieldsOf = (selection?: SelectionSetNode): string[] =>
    (selection?.selections ?? []).flatMap((node) => {
      if (node.kind === Kind.FIELD) return node.name.value;
      if (node.kind === Kind.INLINE_FRAGMENT) return fieldsOf(node.selectionSet);
      const fragment = document.definitions.find(
        (other) => isFragment(other) && other.name.value === node.name.value,
      ) as FragmentDefinitionNode | undefined;
      return fieldsOf(fragment?.selectionSet);
    });
  visit(
    document,
    visitWithTypeInfo(types, {
      Field({ name, selectionSet }) {
        const type = getNamedType(types.getType())?.name ?? '';
        if (!KEYED_TYPES.includes(type)) return;
        const selected = fieldsOf(selectionSet);
        KEY_FIELDS.filter((field) => !selected.includes(field)).forEach((field) =>
          missing.push(`${name.value} (${type}) is selected without "${field}"`),
        );
      },
    }),
  );
  return missing;
}
