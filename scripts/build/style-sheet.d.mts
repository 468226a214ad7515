export function styleSheet(file: string, minify?: boolean): Promise<string>;
