/*
 * Builds the executable GraphQL schema from the text of schema.graphql and attaches behaviour to
 * it by changing the types in place. Scalars get their input checks, object fields get resolvers
 * for computed values and references, and the root fields are bound to the operations of the same
 * name. A request therefore passes the check of rights first, then runs its operation, and the
 * records it returns are completed field by field from the store.
 */
import { readFileSync } from 'node:fs';
import {
  buildSchema,
  getNamedType,
  GraphQLError,
  isObjectType,
  isScalarType,
  valueFromASTUntyped,
  type GraphQLFieldResolver,
  type GraphQLObjectType,
  type GraphQLSchema,
} from 'graphql';
import type { Context } from './context';
import { entityOf } from './kinds';
import { computedFields } from './operations/computed-fields';
import { operations } from './operations';
import { requireRight } from './rights';
import type { Doc } from './store';

type Resolver = GraphQLFieldResolver<Doc, Context>;
/**
 * With never as its argument type, operations of any argument type fit in; callers must cast their
 * arguments in return.
 */
type Operation = (args: never, context: Context) => unknown;

/** Types that stand for records of their own: a field of one of them holds a reference, which is read here. */
const REFERENCE_TYPES: Record<string, string | null> = {
  DepartmentVO: null,
  LocationVO: 'Location',
  MetierVO: 'Metier',
  ParameterVO: 'Parameter',
  PersonVO: 'Person',
  PmfmVO: 'Pmfm',
  ProgramVO: 'Program',
  ReferentialVO: null,
  TaxonGroupVO: 'TaxonGroup',
  TaxonNameVO: 'TaxonName',
};

/** The contract of `schema.graphql` with its operations, rights, references and scalars attached. */
export function createSchema(): GraphQLSchema {
  const schema = buildSchema(readFileSync(new URL('schema.graphql', import.meta.url), 'utf8'));
  attachScalars(schema);
  for (const type of Object.values(schema.getTypeMap())) {
    // Names with two leading underscores belong to the introspection types of GraphQL, which keep
    // their own resolvers.
    if (isObjectType(type) && !type.name.startsWith('__')) attachFields(type);
  }
  // Must follow the loop, which also visits the root types and may give their fields a reference
  // resolver; this step replaces it.
  attachOperations(schema);
  return schema;
}

function attachFields(type: GraphQLObjectType): void {
  for (const field of Object.values(type.getFields())) {
    // A computed field wins over a reference. A field that is neither keeps the default resolver,
    // which reads the property of the same name.
    const compute = computedFields[type.name]?.[field.name];
    // Strips list and non-null wrappers, so a list of LocationVO counts as LocationVO.
    const target = getNamedType(field.type).name;
    if (compute) field.resolve = (doc, _args, context) => compute(doc as never, context);
    else if (target in REFERENCE_TYPES) {
      // Where the table holds null, the type alone doesn't tell the kind, so it is derived from
      // the name of the field.
      field.resolve = reference(field.name, REFERENCE_TYPES[target] ?? entityOf(field.name));
    }
  }
}

function reference(name: string, entity: string): Resolver {
  return (doc, _args, { store }) => {
    const held = doc[name];
    // Items that the store doesn't know are passed on as they are held.
    if (Array.isArray(held)) return held.map((item) => store.get(entity, item.id) ?? item);
    // A record may hold an object with an id or just the id: for the field program, programId is
    // read if there is no program.id.
    const id = (held as Doc | undefined)?.id ?? doc[`${name}Id`];
    // Without an id the result is null. An id unknown to the store gives back what the record
    // holds.
    return id == null ? null : (store.get(entity, id) ?? held);
  };
}

function attachOperations(schema: GraphQLSchema): void {
  // Called while the schema is built, so a missing operation stops the start and not the first
  // request for it.
  const find = (name: string) => {
    const operation = (operations as Record<string, Operation>)[name];
    if (!operation)
      throw new Error(`The schema has "${name}", but no operation of that name exists`);
    return operation;
  };
  for (const field of Object.values(schema.getQueryType()!.getFields())) {
    const operation = find(field.name);
    field.resolve = (_source, args, context) => {
      requireRight(field.name, context);
      return operation(args as never, context);
    };
  }
  for (const field of Object.values(schema.getMutationType()!.getFields())) {
    const operation = find(field.name);
    field.resolve = (_source, args, context: Context) => {
      requireRight(field.name, context, true);
      // The right is checked before the transaction opens, and the whole operation runs inside it.
      return context.store.transaction(() => operation(args as never, context));
    };
  }
  for (const field of Object.values(schema.getSubscriptionType()!.getFields())) {
    const operation = find(field.name);
    // Clears a reference resolver that attachFields may have set, so that the default one reads
    // the field from each event.
    field.resolve = undefined;
    field.subscribe = (_source, args, context) => {
      requireRight(field.name, context);
      return operation(args as never, context);
    };
  }
}

function attachScalars(schema: GraphQLSchema): void {
  const parse: Record<string, (value: unknown) => unknown> = {
    Date(value) {
      // The pattern alone would let month 13 pass, so the date must also parse. A plain 2026-03-02
      // is accepted and becomes 2026-03-02T00:00:00.000Z.
      const isDate = typeof value === 'string' && /^\d{4}-\d\d-\d\d(T.*)?$/.test(value);
      if (!isDate || isNaN(Date.parse(value))) throw new GraphQLError(`Not an ISO date: ${value}`);
      return new Date(value).toISOString();
    },
    Properties(value) {
      // Null and arrays are objects to typeof, so both are excluded by name. An empty map is
      // accepted.
      const isMap = value !== null && typeof value === 'object' && !Array.isArray(value);
      if (!isMap || Object.values(value).some((item) => typeof item !== 'string')) {
        throw new GraphQLError('Properties are a map from text to text');
      }
      return value;
    },
    JSON: (value) => value,
  };
  for (const [name, parseValue] of Object.entries(parse)) {
    const type = schema.getType(name);
    if (!isScalarType(type)) throw new Error(`The schema lacks the scalar ${name}`);
    type.parseValue = parseValue;
    // Values written in the query text don't go through the parseValue set above, so the literal
    // is first turned into a plain value and then given the same check as a variable.
    type.parseLiteral = (node, variables) => parseValue(valueFromASTUntyped(node, variables));
  }
}
