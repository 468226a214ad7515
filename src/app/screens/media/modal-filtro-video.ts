import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { loadMembers } from '../../services/members.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { labelAbove, wideButton } from '../shared/editor.ts';

/** What the list of videos is asked for. */
export interface VideoFilter {
  /** The key of a member; nothing or a blank for all of them. */
  autore: string | null;
  /** As it was typed; null for the current one. */
  anno: string | null;
}

/** Nobody had put a video there before. */
const firstYear = 2015;

const tree = [
  {
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        name: 'IonHeader',
        children: [
          {
            class: 'IonToolbar',
            name: 'IonToolbar',
            color: 'primary',
            children: [
              { class: 'IonTitle', name: 'IonTitle', innerText: 'Cerca video' },
              {
                class: 'IonButtons',
                name: 'IonButtons',
                position: 'end',
                children: [
                  {
                    class: 'IonButton',
                    name: 'btnChiudi',
                    icon: 'close',
                    iconPosition: 'only',
                    color: 'light',
                    label: 'Chiudi',
                    _on: { onClick: 'chiudi' },
                  },
                ],
              },
            ],
          },
        ],
      },
      {
        class: 'IonContent',
        name: 'IonContent',
        children: [
          {
            class: 'IonList',
            name: 'IonList',
            children: [
              labelAbove('LabelAutore', 'Autore'),
              {
                class: 'IonItem',
                name: 'Autore',
                children: [
                  {
                    class: 'IonAutoComplete',
                    name: 'fldAutore',
                    label: 'Autore',
                    labelPosition: 'hidden',
                    placeholder: 'Tutti',
                    openOnFocus: true,
                    autoAccept: true,
                    clear: true,
                  },
                ],
              },
              labelAbove('LabelAnno', 'Anno'),
              {
                class: 'IonItem',
                name: 'Anno',
                children: [{ class: 'IonInput', name: 'fldAnno', label: 'Anno', labelPosition: 'hidden' }],
              },
            ],
          },
          {
            class: 'Container',
            name: 'btnContainer',
            className: 'padding',
            children: [
              wideButton('btnConferma', 'Applica filtro', 'primary', 'applica'),
              {
                class: 'Container',
                className: 'margin-top-20',
                children: [wideButton('btnAnnulla', 'Annulla filtro', 'vibrant', 'annulla')],
              },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** Whose videos the list shows, and of which year. */
export class ModalFiltroVideo extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad({ utente, anno }: Routes['ModalFiltroVideo']): Waiting<void> {
    yield* this.loadUtenti();
    if (utente) this.fldAutore.value = utente;
    if (anno) this.fldAnno.value = anno;
  }
  *loadUtenti(): Waiting<void> {
    const members = yield* loadMembers(this.app, 'Nome');
    this.fldAutore.list = members
      .getLoopCollection()
      .map((member) => ({ n: member.getNomeCompleto(), v: member.Codice }));
  }

  applica(): void {
    const year = this.fldAnno.value;
    this.answer({
      autore: this.fldAutore.value as string | null,
      anno: !year || Number(year) < firstYear ? null : String(year),
    });
  }
  annulla(): void {
    const anno = this.app.locale.today().format('YYYY');
    this.fldAutore.value = null;
    this.fldAnno.value = anno;
    this.answer({ autore: ' ', anno });
  }
  private answer(filter: VideoFilter): void {
    this.pop(undefined, filter);
  }
  chiudi(): void {
    this.close();
  }
}
publish('ModalFiltroVideo', ModalFiltroVideo);
