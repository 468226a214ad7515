import { expect, test } from 'vitest';
import { getClassByName } from '../../server/core/namespace.ts';
import { Session } from '../../server/core/session/session.ts';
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
