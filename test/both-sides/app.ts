import type { Waiting } from '../../src/shared/coroutine.ts';
import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import { startWith } from './start.ts';

/** A small app for tests that run the server side beside the client, and behind a socket. */

const tree = [
  {
    class: 'Container',
    name: 'page',
    children: [
      { class: 'Span', name: 'greeting', innerText: 'Who are you?' },
      { class: 'Input', name: 'mail', visible: false },
      { class: 'Button', name: 'tell', innerText: 'Anna', _on: { onClick: 'greet' } },
      { class: 'Button', name: 'share', innerText: 'Share', _on: { onClick: 'invite' } },
      { class: 'Button', name: 'end', innerText: 'Leave', _on: { onClick: 'leave' } },
    ],
  },
] as const satisfies readonly Definition[];

class Greeting extends screen(tree) implements HandlersOf<typeof tree> {
  override onLoad(): void {
    const { name } = this.app.cookies;
    if (name) this.greeting.innerText = `Welcome back, ${String(name)}`;
  }

  *greet(): Waiting<void> {
    if (!(yield* this.app.confirm('Really?'))) return;
    this.greeting.innerText = 'Hello, Anna';
    this.greeting.style['color'] = 'green';
    this.mail.visible = true;
    this.mail.focus();
    this.app.setCookie('name', 'Anna', { exdays: 1 });
    this.app.waitForClients(600_000);
  }

  invite(): void {
    this.share.innerText = this.app.requestConnectionUrl();
  }
  leave(): void {
    this.app.terminate();
  }
}
publish('Test.Greeting', Greeting);
startWith(Greeting);
