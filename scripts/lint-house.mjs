// The house rules that no ready-made lint rule covers: who may import whom, no field initialisers in classes whose
// base class runs their code from its constructor, answers that nobody has waited for, and how nodes are searched.
import path from 'node:path';

const source = path.resolve('src');

/** Lower layers first; a file may import from its own layer and from those before it. */
const layers = [
  'assets',
  'shared',
  'web',
  'client',
  'server',
  'host',
  'plugins',
  'native',
  'tools',
  'app',
  'entries',
];

/** Layers with gaps: what they see instead of everything before them. */
const sees = {
  server: ['shared'],
  app: ['server', 'shared'],
  host: ['web', 'shared'],
  plugins: ['web', 'shared'],
  native: ['web', 'shared'],
};

/** The client's own ground floor. */
const runtime = path.join(source, 'client', 'runtime', path.sep);

const layerOf = (file) => path.relative(source, file).split(path.sep)[0];
const isTest = (file) => file.endsWith('.test.ts');

/** Calls `check` for whatever a file imports of this repository, with its place. */
const eachImport = (file, check) => {
  const visit = (node) => {
    const target = node.source?.value;
    if (typeof target === 'string' && target.startsWith('.'))
      check(node, path.resolve(path.dirname(file), target));
  };
  return {
    ImportDeclaration: visit,
    ExportNamedDeclaration: visit,
    ExportAllDeclaration: visit,
    ImportExpression: visit,
  };
};

const layersRule = {
  create(context) {
    const file = context.filename;
    const from = layerOf(file);
    if (!layers.includes(from) || isTest(file)) return {};
    const allowed = new Set([from, ...(sees[from] ?? layers.slice(0, layers.indexOf(from)))]);
    return eachImport(file, (node, place) => {
      const to = layerOf(place);
      if (to === 'client' && file.startsWith(runtime) && !place.startsWith(runtime)) {
        context.report({ node, message: "The client's runtime may not import what is built on it." });
      }
      if (!allowed.has(to)) {
        context.report({ node, message: `${from}/ may import only ${[...allowed].join(', ')}: not ${to}/.` });
      }
    });
  },
};

/** What goes when another app takes the club's place. */
const ofClub = ['src/app', 'test/club', 'bench'].map((folder) => path.resolve(folder) + path.sep);
const isOfClub = (file) => ofClub.some((folder) => file.startsWith(folder));

/** The framework's tests have an app of their own, so that they run beside any other. */
const testsWithoutClubRule = {
  create(context) {
    const file = context.filename;
    if (isOfClub(file) || !(isTest(file) || file.startsWith(path.resolve('test') + path.sep))) return {};
    return eachImport(file, (node, place) => {
      if (isOfClub(place))
        context.report({ node, message: "Only the club's tests may use it: others have test/example." });
    });
  },
};

/** The view editor lets a node's `querySelector` read its text as a single id, class or tag, so that any id is found. */
const singleNamesRule = {
  create(context) {
    if (!context.filename.startsWith(path.join(source, 'client', path.sep)) || isTest(context.filename))
      return {};
    return {
      CallExpression({ callee, arguments: [selector] }) {
        if (callee.property?.name !== 'querySelector' || /document$/i.test(nameOf(callee.object))) return;
        const texts = selector?.quasis?.map(({ value }) => value.raw) ?? [selector?.value];
        if (!/.[\s.#:[,>]|^\[/.test(texts.join('x'))) return;
        context.report({
          node: selector,
          message: 'While a screen is designed this finds nothing: querySelectorAll does.',
        });
      },
    };
  },
};
const nameOf = (node) => node.name ?? node.property?.name ?? '';

/** Waiting methods whose outcome decides what comes next. */
const asks = /^(confirm|prompt|save|validate|load[A-Z]?\w*)$/;

/** Whether an expression decides, by itself or as a part of what does. */
function decides(node) {
  const { parent } = node;
  if (parent.type === 'UnaryExpression') return parent.operator === '!';
  if (parent.type === 'LogicalExpression') return decides(parent);
  return parent.test === node;
}

const waitForAnswersRule = {
  create(context) {
    const isOfServerSide = ['server', 'app'].includes(layerOf(context.filename));
    if (!isOfServerSide || isTest(context.filename)) return {};
    return {
      CallExpression(node) {
        const name = node.callee.property?.name;
        if (!asks.test(name ?? '') || !decides(node)) return;
        context.report({ node, message: `Write "yield*" before it: what "${name}" gives is always true.` });
      },
    };
  },
};

/** Their constructors run nothing of what extends them. */
const plainBases = /Error$|^Share$/;

const noFieldInitialisersRule = {
  create: (context) => ({
    PropertyDefinition(node) {
      const owner = node.parent.parent;
      const { superClass } = owner;
      if (node.static || !node.value || !superClass || plainBases.test(superClass.name ?? '')) return;
      context.report({
        node,
        message:
          'The base constructor has already run build or onLoad: this would wipe what they set. Declare the field and set it there.',
      });
    },
  }),
};

export default {
  meta: { name: 'house' },
  rules: {
    layers: layersRule,
    'tests-without-club': testsWithoutClubRule,
    'single-names': singleNamesRule,
    'no-field-initialisers': noFieldInitialisersRule,
    'wait-for-answers': waitForAnswersRule,
  },
};
