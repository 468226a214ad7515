import type { Bacheca } from '../documents/bacheca.ts';
import { vltTipoEvento, vltTipoNotifica as type } from '../values/club-lists.ts';
import type { MemoCode } from './memo-types.ts';

/** The icon in front of a memo, and its colour while the member has not read it. */
const looks: Readonly<Partial<Record<MemoCode, readonly [icon: string, unread?: string]>>> = {
  [type.Utente]: ['contact', 'color-primary'],
  [type.Evento]: ['bicycle', 'color-bright'],
  [type.EventoCancellato]: ['trash', 'color-primary'],
  [type.EventoConcluso]: ['hand', 'color-bright'],
  [type.EventoAnnullato]: ['close', 'color-primary'],
  [type.Merchandising]: ['basket', 'color-blue'],
  [type.Prenotazione]: ['cash', 'color-green'],
  [type.PrenotazioneMod]: ['cash', 'color-green'],
  [type.PrenotazioneDel]: ['cash', 'color-green'],
  [type.NoTerzoTempo]: ['thumbs-down'],
  [type.NoPartecipazione]: ['thumbs-down'],
  [type.Giro]: ['analytics', 'color-lime'],
  [type.News]: ['paper-plane', 'color-teal'],
  [type.Video]: ['videocam', 'color-orange'],
};

/** These lose their colour as soon as they are read; the others when the list loads the next time. */
const fading = new Set(['cash', 'videocam']);

export interface MemoLook {
  icon: string;
  /** Classes that the icon gains and loses. */
  gains: string;
  loses: string;
}

export function memoLook({ Tipo, TipoDue, Letto }: Pick<Bacheca, 'Tipo' | 'TipoDue' | 'Letto'>): MemoLook {
  const [usual, unread = ''] = looks[Tipo as MemoCode] ?? ['thumbs-up'];
  const icon = Tipo === type.Evento && TipoDue === vltTipoEvento.Incontro ? 'beer' : usual;
  if (!Letto) return { icon, gains: unread, loses: '' };
  return { icon, gains: 'color-vibrant', loses: fading.has(icon) ? unread : '' };
}
