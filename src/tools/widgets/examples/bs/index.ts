export * from './content.ts';
export * from './form.ts';
export * from './grid.ts';
export * from './groups.ts';
export * from './navigation.ts';
export * from './popups.ts';
