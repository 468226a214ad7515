export * from './cards.ts';
export * from './fields.ts';
export * from './layout.ts';
export * from './tabs.ts';
export * from './dialogs.ts';
export * from './footer.ts';
export * from './lists.ts';
export * from './progress.ts';
