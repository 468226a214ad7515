export function sheetsBelow(folder: string): Promise<string[]>;
export function styleSheet(file: string, minify?: boolean, look?: string): Promise<string>;
