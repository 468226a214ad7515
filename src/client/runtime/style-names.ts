/** A style's name as style sheets write it: "backgroundColor" is "background-color". */
export const dashed = (name: string): string =>
  name.replace(/^webkit(?=[A-Z])|[A-Z]/g, (part) =>
    part === 'webkit' ? '-webkit' : `-${part.toLowerCase()}`,
  );
