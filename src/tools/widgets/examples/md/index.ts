export * from './cards.ts';
export * from './fields.ts';
export * from './layout.ts';
export * from './tabs.ts';
