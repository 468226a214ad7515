import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../server/core/ui/definition.ts';
import { screen } from '../../server/core/ui/view.ts';

const tree = [
  {
    class: 'Container',
    name: 'page',
    children: [
      { class: 'Span', name: 'greeting', innerText: 'Benvenuto!' },
      { class: 'Input', name: 'nickname', placeholder: 'Il tuo nome' },
      { class: 'Button', name: 'greet', innerText: 'Saluta', _on: { onClick: 'saluta' } },
    ],
  },
] as const satisfies readonly Definition[];

/** Stands in until the club's own screens do. */
export class Welcome extends screen(tree) implements HandlersOf<typeof tree> {
  *saluta(): Waiting<void> {
    const name = this.nickname.value || 'biker';
    if (!(yield* this.app.confirm(`Ti chiami ${name}?`))) return;
    this.greeting.innerText = `Ciao, ${name}!`;
  }
}
publish('Welcome', Welcome);
