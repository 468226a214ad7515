/** How hard a ride is, from 1 to 5: the text and the colour that stand for it. */
const grades = [
  ['Bassa', 'color-green'],
  ['Medio-Bassa', 'color-lime'],
  ['Media', 'color-secondary'],
  ['Medio-Alta', 'color-orange'],
  ['Alta', 'color-danger'],
] as const;

export const difficultyClasses = grades.map(([, className]) => className);

/** Both are empty for any other grade. */
export function difficultyOf(grade: unknown): { text: string; className: string } {
  const [text = '', className = ''] = grades[Number(grade) - 1] ?? [];
  return { text, className };
}
