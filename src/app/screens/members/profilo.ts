import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { Utente } from '../../documents/utente.ts';
import { vlTipoFoto } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { saveAndLeave } from '../../popups/dialogs.ts';
import { bindSwitches, isComplete } from '../shared/profile-form.ts';
import { tree } from './profilo.tree.ts';

/** The member's own profile. What is edited counts at once, and is stored with the next save of the member. */
export class Profilo extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(): void {
    bindSwitches(this);
    this.dmUtente.document = this.member;
  }
  /** Runs after each change of the member, so that a new picture shows as soon as it is there. */
  componi({ document: member }: Utente): void {
    this.Avatar.src = member.getSrcAvatar();
    this.txtFototessera.visible = !member.Fototessera;
    this.cntFototessera.style['backgroundImage'] = member.getFototessera();
  }
  controllaProfilo(): void {
    this.consentiAggiornamento();
  }
  consentiAggiornamento(): void {
    this.btnSalva.disabled = !isComplete(this);
  }
  *salva(): Waiting<void> {
    yield* saveAndLeave(this, this.dmUtente);
  }
  *cambiaFoto(): Waiting<void> {
    yield* this.app.openMenuFoto(vlTipoFoto.Avatar);
  }
  *cambiaFototessera(): Waiting<void> {
    yield* this.app.openMenuFoto(vlTipoFoto.Fototessera);
  }
  apriMtb(): void {
    this.push('Mtb');
  }
}
publish('Profilo', Profilo);
