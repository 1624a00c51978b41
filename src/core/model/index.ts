export * from './data-entity';
export * from './department';
export * from './entity';
export * from './entity-utils';
export * from './person';
export * from './referential';
export * from './reader-of';
