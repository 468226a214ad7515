import type { Waiting } from '../../shared/coroutine.ts';
import { generateUID36 } from '../../shared/ids.ts';
import { after } from '../../shared/timers.ts';
import type { Session } from '../../server/core/session/session.ts';
import { readText } from '../../server/core/text/read-text.ts';
import { Single } from '../../server/database/connection/single.ts';
import type { File } from '../../server/fs/file.ts';
import type { Iscrizione } from '../documents/iscrizione.ts';
import { resources } from '../resources.ts';
import { fillClub } from '../rules/fill-template.ts';
import { fillForm, formValues, type FormName } from '../rules/form-values.ts';
import { writeLine } from './session-log.ts';

/**
 * The forms that a member signs at the club. They hold an address and a tax code, so on a server, whose files can be
 * fetched by anybody who knows where they are, they lie in folders that nobody guesses, and do not stay.
 */

const forms = {
  application: { page: resources.richiestaassociazioneHTML, name: 'richiesta-associazione' },
  release: { page: resources.liberatoriaHTML, name: 'liberatoria' },
};

/** How long the member has to open a form, in milliseconds. */
const lifetime = 600_000;
/** The folder below that of the temporary files. */
const folder = 'forms';

/** A member's application as PDF: a phone offers it to its other apps, a browser shows it. */
export const printForm = (form: FormName) =>
  printing(form, function* (app, page) {
    const { name } = forms[form];
    const options = { type: 'share', documentSize: 'A4' };
    if (app.runsLocally()) {
      yield* app.device.pdf.fromData(page, { ...options, filename: `${name}.pdf` });
      return;
    }
    const filename = `temp/${yield* placeFor(app, name)}.pdf`;
    const file = (yield* app.device.pdf.fromData(page, { ...options, filename })) as File;
    yield* app.open(file.publicUrl);
  });

/** A member's application as a page that the client opens. */
export const openForm = (form: FormName) =>
  printing(form, function* (app, page) {
    const file = app.fs.file(`${yield* placeFor(app, forms[form].name)}.html`, 'temp');
    yield* file.create();
    yield* file.write(page);
    yield* file.close();
    yield* app.open(file.publicUrl ?? file); // a phone's shell opens its own files by name
  });

type Output = (app: Session, page: string) => Waiting<void>;

/** The screen goes on in any case: a failure is only logged. */
const printing = (form: FormName, output: Output) =>
  function* (app: Session, application: Iscrizione): Waiting<void> {
    app.showLoadingPopup(true, 'Stampa in corso...');
    let failure: unknown;
    try {
      const dayOf = (date: Date): string => {
        const day = app.locale.moment(date);
        if (date.toISOString().endsWith('T12:00:00.000Z')) day.utc(); // a birth: New Zealand has the next day by then
        return day.format('DD/MM/YYYY');
      };
      const page = fillClub(yield* readText(forms[form].page, 'resource'));
      yield* output(app, fillForm(page, formValues(form, application, dayOf)));
    } catch (error) {
      failure = error;
    }
    app.showLoadingPopup(false);
    if (failure) writeLine(app, `ECCEZIONE: ${String(failure)}`);
  };

const emptying = new Single();
let isEmptied = false;

/** A new place for a file, which keeps its name: the member reads it. What a former process had no time to remove goes first. */
function* placeFor(app: Session, name: string): Waiting<string> {
  while (emptying.running) yield* emptying.ended();
  if (!isEmptied) yield* emptying.run(emptyFolder(app));
  isEmptied = true;
  const place = app.fs.directory(`${folder}/${generateUID36()}`, 'temp');
  yield* place.create();
  after(lifetime, () => void place.remove());
  return `${place.path}/${name}`;
}

function* emptyFolder(app: Session): Waiting<void> {
  const home = app.fs.directory(folder, 'temp');
  if (yield* home.exists()) yield* home.remove();
  yield* home.create();
}
