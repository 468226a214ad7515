import esbuild from 'esbuild';

/** A style sheet with those that it imports from packages. Their small pictures come along, fonts lie beside it. */
export async function styleSheet(file, minify) {
  const { outputFiles } = await esbuild.build({
    entryPoints: [file],
    bundle: true,
    write: false,
    minify,
    loader: { '.png': 'dataurl' },
    external: ['fonts/*'],
    logLevel: 'warning',
  });
  return outputFiles[0].text;
}
