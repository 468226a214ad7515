export * from './content.ts';
export * from './grid.ts';
export * from './groups.ts';
export * from './popups.ts';
