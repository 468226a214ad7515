export function kitSheet(look: 'ios' | 'md', minify?: boolean): Promise<string>;
