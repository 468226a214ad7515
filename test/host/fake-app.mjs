// Stands in for an app process: it speaks the same messages, and does by word of its events what a test needs.
import { randomBytes } from 'node:crypto';

const sessions = new Set();
let app;
let databases = 0;
let longText = '';

/** A quarter of a megabyte that nothing makes shorter. */
const noise = () => randomBytes(196_608).toString('base64');

const send = (message) => process.send(message);
const show = (sid, content, cidr = null) =>
  send({ type: 'pr', sid, cidr, cide: cidr === null ? null : true, content: [content] });

const words = {
  defineStyle: () => {},
  echo: ({ sid, cid }, content) => show(sid, { id: 'echo', cnt: content }, cid),
  tellAll: ({ sid }, content) => show(sid, { id: 'all', cnt: content }),
  send: (_message, content) => send(content),
  flood: ({ sid, cid }, parts) => {
    for (let part = 0; part < parts; part++) show(sid, { id: 'flood', cnt: noise() }, cid);
  },
  crash: () => process.exit(3),
  hang: () => {
    for (;;);
  },
};

const receivers = {
  initApp: (message) => (app = message),
  conDB: (message) => (app.database = message),
  wdreq: () => send({ type: 'wdres' }),
  gst: () => send({ type: 'gstr', cnt: { sessions: [...sessions] } }),
  inst: () => send({ type: 'cdb', dbname: `Install${++databases}` }),
  cdbres: ({ err }) => {
    const failed = process.env.FAKE_INSTALL_ERROR ?? err;
    send({ type: 'instres', cnt: failed ? { err: failed } : { appinfo: {} } });
  },
  dcas: ({ sid }) => sessions.delete(sid),
  terminate: () => {
    for (const sid of sessions) setTimeout(() => send({ type: 'delses', sid }), 20);
  },
  appmsg(message) {
    const { sid, cid, content = [], request, cookies, master } = message;
    sessions.add(sid);
    if (request?.query?.mode === 'rest' || request?.class) {
      if (request.query.silent) return show(sid, { id: 'asked' });
      const { query, files, body, method } = request;
      const answer = { sid, query, files, body, method, cookies, class: request.class, url: request.url };
      send({
        type: 'rest',
        sid,
        code: Number(query.code ?? 200),
        text: answer,
        options: { headers: { 'X-App': '1' }, taken: 'taken' in request.query },
      });
      return;
    }
    for (const event of content) {
      if (event.id === 'onStart')
        show(sid, { id: 'started', cnt: { sid, cid, master, cookies, request, event, app } }, cid);
      else if (event.id in words) words[event.id](message, event.content);
      else show(sid, { id: 'event', cnt: event }, cid);
    }
  },
  sync({ sid, cnt, request }) {
    sessions.add(sid.sidsrv);
    if (cnt.id === 'disconnect') sessions.delete(sid.sidsrv);
    else {
      const params = { cnt, sid, request };
      if (cnt.params?.noise) params.noise = noise();
      send({ type: 'phoneText', sid, text: JSON.stringify({ sid, cnt: { id: 'got', params } }) });
    }
  },
  phoneText({ sid, text, goesOn }) {
    longText += text;
    if (goesOn) return;
    const { cnt } = JSON.parse(longText);
    longText = '';
    receivers.sync({ sid, cnt });
  },
};

// What else the host sends goes to every session, so that a test can see it.
process.on('message', (sent) => {
  const message = typeof sent === 'string' ? JSON.parse(sent) : sent; // it had to wait
  if (receivers[message.type]) receivers[message.type](message);
  else for (const sid of sessions) show(sid, { id: 'received', cnt: message });
});
process.on('disconnect', () => process.exit());
