import { settings } from '../../settings.ts';

const { name } = settings.club;

const heading = (text: string): string => `<p><b>${text}</b></p>`;
const list = (...points: string[]): string =>
  `<ul style="padding-left:20px">${points.map((point) => `<li>${point}</li>`).join('')}</ul>`;

/** The terms on which members take part in rides and events, as markup. */
export const terms = [
  `<p>L’iscrizione all’app di ${name} e la partecipazione alle uscite e agli eventi che vi sono proposti sono riservate a chi accetta, senza eccezioni, tutte le dichiarazioni che seguono. Chi non ne condivide anche una sola è pregato di non iscriversi e di non partecipare. L’accettazione vale per tutte le uscite e per tutti gli eventi, presenti e futuri, qualunque ne sia il proponente.</p>`,

  heading('Il sottoscritto dichiara, sotto la propria responsabilità:'),
  list(
    'di essere maggiorenne oppure, se minorenne, di partecipare con il consenso e in compagnia di chi esercita la responsabilità genitoriale;',
    'di essere in buona salute e in condizioni fisiche adatte allo sforzo richiesto, e di essersi sottoposto ai controlli medici opportuni (D.M. 24 aprile 2013);',
    'di sapere che la mountain bike, praticata su sentieri, sterrati e terreni naturali, comporta rischi che non si possono eliminare: cadute, urti con ostacoli, animali, persone o veicoli, cambiamenti improvvisi del tempo e del fondo;',
    'di saper valutare le proprie capacità, di affrontare con prudenza i tratti difficili o esposti, e di percorrerli a piedi o di evitarli quando li ritiene superiori ai propri mezzi;',
    'di pedalare liberamente e per propria scelta, senza alcun obbligo di seguire il percorso, il passo o le indicazioni degli altri partecipanti;',
    'di conoscere e rispettare il Codice della Strada (D.Lgs. 30 aprile 1992, n. 285), anche sulle strade bianche e sui sentieri aperti al transito;',
    'di non fare uso di sostanze o di metodi vietati dalle norme contro il doping (L. 14 dicembre 2000, n. 376).',
  ),

  heading('Il sottoscritto prende atto che:'),
  list(
    'le uscite non sono gare né allenamenti organizzati: non ci sono classifiche, tempi, premi o traguardi, e i percorsi sono aperti al normale traffico di veicoli, pedoni e animali;',
    'ognuno partecipa a proprio rischio e pericolo, e risponde in prima persona della propria condotta e dei danni che provoca a sé, agli altri e alle cose (art. 2043 del codice civile);',
    'non sono previsti assistenza medica o meccanica, veicoli al seguito, servizio scopa, segnaletica o personale che regoli il traffico agli incroci;',
    'chi propone un’uscita non è una guida né un accompagnatore professionista: lo fa per passione e nel tempo libero, senza compenso, e condivide soltanto un’idea di percorso, un luogo e un orario di ritrovo;',
    'il proponente è perciò sollevato da ogni responsabilità per quanto accade prima, durante e dopo l’uscita, e il sottoscritto rinuncia ad azioni legali nei suoi confronti, nei limiti consentiti dalla legge (art. 1229 del codice civile).',
  ),

  heading('Durante le uscite il sottoscritto si impegna a:'),
  list(
    'osservare il Codice della Strada, con particolare riguardo alle regole per i velocipedi (art. 182), e dare la precedenza a chi cammina;',
    'lasciare puliti i luoghi attraversati, riportare a casa i propri rifiuti, richiudere i cancelli e non uscire dai sentieri tracciati;',
    'indossare sempre il casco allacciato e le protezioni adatte al percorso, e portare con sé acqua, cibo, luci, una camera d’aria, gli attrezzi per le riparazioni e un telefono carico;',
    'non formare gruppi numerosi che intralcino il traffico, e mantenere la distanza di sicurezza da chi precede;',
    'procedere in fila indiana sulle strade aperte al traffico e ovunque le condizioni lo richiedano;',
    'trattare con rispetto gli altri partecipanti, gli abitanti, gli escursionisti, gli animali e la natura, e aspettare o aiutare chi è in difficoltà.',
  ),

  heading('Fotografie e riprese'),
  '<p>Il sottoscritto acconsente a essere fotografato e ripreso durante le uscite e gli eventi, e autorizza la pubblicazione delle immagini nell’app, sui siti, sui social network e sul materiale informativo dell’associazione, anche da parte dei suoi sponsor, a titolo gratuito e senza limiti di tempo o di territorio (art. 10 del codice civile; artt. 96 e 97 della L. 22 aprile 1941, n. 633). Sono esclusi gli usi che ne offendano il decoro. Il consenso può essere revocato in ogni momento con una comunicazione scritta, per le immagini non ancora pubblicate.</p>',

  heading('Dati personali'),
  '<p>Il sottoscritto acconsente al trattamento dei dati personali forniti con l’iscrizione, che servono a gestire l’app, le uscite, gli eventi e i rapporti con gli associati, secondo il Regolamento (UE) 2016/679 e il D.Lgs. 30 giugno 2003, n. 196. I dati non sono ceduti a terzi per scopi estranei all’attività dell’associazione. I diritti di accesso, rettifica, cancellazione e opposizione (artt. da 15 a 22 del Regolamento) si esercitano scrivendo all’associazione, come spiega l’informativa sulla privacy.</p>',

  heading('Liberatoria finale'),
  '<p>Con l’accettazione il sottoscritto esonera il proponente dell’uscita o dell’evento, e chi con lui collabora, da ogni responsabilità civile e penale, anche oggettiva, per i danni a persone o cose, compresi gli infortuni, i furti e gli smarrimenti, che dovesse subire o causare ad altri in occasione della partecipazione. Dichiara infine di aver letto con attenzione ogni punto, di averne compreso il significato e di approvarlo espressamente, anche ai sensi degli artt. 1341 e 1342 del codice civile.</p>',
].join('');
