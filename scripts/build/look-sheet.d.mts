export function lookSheet(look: 'ios' | 'md', minify?: boolean): Promise<string>;
