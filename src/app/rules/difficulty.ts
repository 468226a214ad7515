/** How hard a ride is, from 1 to 5: the text, and the colours that stand for it. */
const grades = [
  ['Bassa', 'color-green', 'bg-green'],
  ['Medio-Bassa', 'color-lime', 'bg-lime'],
  ['Media', 'color-secondary', 'bg-secondary'],
  ['Medio-Alta', 'color-orange', 'bg-orange'],
  ['Alta', 'color-danger', 'bg-danger'],
] as const;

export const difficultyClasses = grades.map(([, className]) => className);

/** All are empty for any other grade. */
export function difficultyOf(grade: unknown): { text: string; className: string; background: string } {
  const [text = '', className = '', background = ''] = grades[Number(grade) - 1] ?? [];
  return { text, className, background };
}
