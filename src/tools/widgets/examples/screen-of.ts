import type { ElementConfig } from '../../../shared/wire/element-config.ts';

/** An element whose id may be missing. */
export interface Part {
  id?: string;
  c: string;
  children?: Part[];
  [property: string]: unknown;
}

/** Gives every element an id: its own, or its place below the one above. */
const identified = ({ children, ...part }: Part, path: string): ElementConfig => {
  const id = part.id ?? path;
  return {
    ...part,
    id,
    ...(children && { children: children.map((child, at) => identified(child, `${id}-${at}`)) }),
  };
};

/** A screen of any family. */
export const screenOf = (part: Part): ElementConfig => identified(part, 'page');

/** A page of the mobile family with a title, what belongs into its header, its content, and perhaps a footer. */
export const ionPage = (title: string, header: Part[], content: Part[], footer?: Part[]): ElementConfig =>
  screenOf({
    c: 'IonPage',
    children: [
      {
        c: 'IonHeader',
        children: [
          { c: 'IonNavBar', color: 'primary', children: [{ c: 'IonTitle', innerText: title }] },
          ...header,
        ],
      },
      { c: 'IonContent', children: content },
      ...(footer ? [{ c: 'IonFooter', children: footer }] : []),
    ],
  });
