/** A filter as a tree; `raw` is each piece as it was written, for messages. */

export type Comparison = 'eq' | 'ne' | 'gt' | 'lt' | 'ge' | 'le';
export type Expression = { raw: string } & (
  | { is: 'and' | 'or' | Comparison; left: Expression; right: Expression }
  | { is: 'not' | 'paren'; of: Expression }
  | { is: 'call'; name: string; args: Expression[] }
  | { is: 'name' | 'literal' }
);

type Bare<E> = E extends Expression ? Omit<E, 'raw'> : never;

const tokens = /\s*('(?:[^']|'')*'|[A-Za-z_][\w.]*(?=\s*\()|-?\d[\w.:+-]*|[A-Za-z_][\w./]*|[(),])/y;
const comparisons = /^(eq|ne|gt|lt|ge|le)$/;
const deepest = 50;

/** "or" binds least, then "and", then "not"; chains nest to the right. */
export function parseFilter(text: string): Expression {
  const reader = new Reader(text);
  const whole = reader.any();
  reader.end();
  return whole;
}

class Reader {
  readonly #text: string;
  /** The token that comes next, empty at the end; where it ends; and where the one before it has ended. */
  #next = '';
  #at = 0;
  #before = 0;
  #depth = 0;

  constructor(text: string) {
    this.#text = text;
    this.#take();
  }

  any(): Expression {
    return this.#chain('or', () => this.#chain('and', () => this.#comparison()));
  }
  end(): void {
    if (this.#next) throw new Error(`Unexpected "${this.#next}" at ${this.#start}`);
  }

  #is(token: string): boolean {
    return this.#next === token;
  }
  get #start(): number {
    return this.#at - this.#next.length;
  }
  #take(wanted?: string): string {
    const token = this.#next;
    if (wanted && token !== wanted) throw new Error(`Expected "${wanted}" at ${this.#start}, not "${token}"`);
    this.#before = this.#at;
    tokens.lastIndex = this.#at;
    const found = tokens.exec(this.#text);
    if (!found && this.#text.slice(this.#at).trim()) throw new Error(`Unexpected character at ${this.#at}`);
    this.#at = found ? tokens.lastIndex : this.#text.length;
    this.#next = found?.[1] ?? '';
    return token;
  }
  #made(start: number, expression: Bare<Expression>): Expression {
    return { ...expression, raw: this.#text.slice(start, this.#before).trim() } as Expression;
  }

  #chain(is: 'and' | 'or', operand: () => Expression): Expression {
    const start = this.#start;
    const left = operand();
    if (this.#next !== is) return left;
    this.#take();
    return this.#made(start, { is, left, right: this.#chain(is, operand) });
  }
  #comparison(): Expression {
    const start = this.#start;
    if (this.#next === 'not') {
      this.#take();
      return this.#made(start, { is: 'not', of: this.#comparison() });
    }
    const left = this.#operand();
    if (!comparisons.test(this.#next)) return left;
    const is = this.#take() as Comparison;
    return this.#made(start, { is, left, right: this.#operand() });
  }
  #operand(): Expression {
    if (++this.#depth > deepest) throw new Error('The filter is nested too deeply');
    const start = this.#start;
    const token = this.#take();
    if (!token || /^[),]$/.test(token)) throw new Error(`Unexpected "${token}" at ${start}`);
    const found = this.#rest(token);
    this.#depth--;
    return this.#made(start, found);
  }
  #rest(token: string): Bare<Expression> {
    if (token === '(') {
      const of = this.any();
      this.#take(')');
      return { is: 'paren', of };
    }
    if (!this.#is('(') || !/^[A-Za-z_]/.test(token))
      return { is: /^(['\d-]|(true|false|null)$)/.test(token) ? 'literal' : 'name' };
    this.#take();
    const args: Expression[] = [];
    while (!this.#is(')')) {
      if (args.length) this.#take(',');
      args.push(this.any());
    }
    this.#take(')');
    return { is: 'call', name: token, args };
  }
}
