const references: Record<string, string> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&#39;',
  '<': '&lt;',
  '>': '&gt;',
};

/** A text as markup that shows it, between tags and inside quotes alike. */
export const encodeMarkup = (text: string): string =>
  text.replace(/[&"'<>]/g, (character) => references[character]!);
