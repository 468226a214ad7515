import { expect, test } from 'vitest';
import { getClassByName } from '../../server/core/namespace.ts';
import { Session } from '../../server/core/session/session.ts';
import { Collection } from '../../server/documents/collection.ts';
import type { DocumentClass } from '../../server/documents/types.ts';
import '../register.ts';
import { CVDB } from './registry.ts';

test('every class of the club is found by its name, and so are the classes that it names', () => {
  const app = new Session('documents');
  const classes = Object.entries(CVDB).filter(([, found]) => 'schema' in found) as [string, DocumentClass][];
  expect(classes).toHaveLength(23);
  for (const [name, documentClass] of classes) {
    const { className, allowRemoteCall, relatedDocs, collections } = documentClass.schema;
    expect([className, documentClass.getClassName(), allowRemoteCall]).toEqual([
      `CVDB.${name}`,
      `CVDB.${name}`,
      true,
    ]);
    for (const found of [
      className,
      ...relatedDocs.map((one) => one.class),
      ...collections.map((one) => one.contentType),
    ])
      expect(getClassByName(found), `${name}: ${found}`).toBeTypeOf('function');
    expect(collections.flatMap(({ fks }) => fks)).not.toContain(undefined);
    const doc = new documentClass(app);
    doc.inserted = true;
    if (documentClass.schema.properties[0]?.name === 'Codice') expect(doc.getProp('Codice')).toHaveLength(24);
    doc.getLoadQuery();
  }
});

test('properties keep their own order where the table has another', () => {
  const names = CVDB.Bacheca.schema.properties.map(({ index, name }) => `${index} ${name}`);
  expect(names.join()).toBe(
    '0 Codice,1 IDUtente,2 IDCodice,3 Tipo,4 DataOra,5 Messaggio,6 TipoDue,7 InviaNotifica,8 Letto',
  );
});

test('a remote method tells what it takes and gives', () => {
  const descriptorOf = (owner: object, name: string): unknown => Reflect.get(Reflect.get(owner, name), 'md');
  const unread = descriptorOf(CVDB.News, 'contatoreNewsNonLette');
  expect(unread).toEqual({
    arguments: [{ name: 'IDClienteAttivo', dataType: 'vc' }],
    ...{ returnType: Collection, contentType: CVDB.News, async: true },
  });
  expect(descriptorOf(CVDB.News, 'contatoreNewsNonLette')).toBe(unread);
  expect(descriptorOf(CVDB.Prenotazione.prototype, 'mailDisponibile')).toMatchObject({ returnType: 'vc' });
});
