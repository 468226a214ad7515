// Newer Androids refuse the permission for which two plugins ask first, though they let apps do without it what these do next:
// write to their own files, and add pictures to the gallery. This mends the plugins' sources when they come into the project.
const { readFileSync, writeFileSync } = require('node:fs');
const { join } = require('node:path');

const withoutAsking = (permission) => `PermissionHelper.hasPermission(this, ${permission})`;

const changes = {
  'com.darktalker.cordova.screenshot': {
    source: 'com/darktalker/cordova/screenshot/Screenshot.java',
    replace: [
      [withoutAsking('PERMISSIONS[0]'), 'true'],
      // Else every screenshot that an app takes would also stay in the gallery.
      ['new File(Environment.getExternalStorageDirectory(), "Pictures")', 'cordova.getActivity().getCacheDir()'],
    ],
  },
  'cordova-plugin-save-image': {
    source: 'com/quiply/cordova/saveimage/SaveImage.java',
    replace: [
      [
        withoutAsking('WRITE_EXTERNAL_STORAGE'),
        `(android.os.Build.VERSION.SDK_INT > 29 || ${withoutAsking('WRITE_EXTERNAL_STORAGE')})`,
      ],
    ],
  },
};

module.exports = ({ opts }) => {
  const change = changes[opts.plugin.id];
  if (!change) return;
  const path = join(opts.projectRoot, 'platforms/android/app/src/main/java', change.source);
  let text = readFileSync(path, 'utf8');
  for (const [before, after] of change.replace) {
    if (!text.includes(before)) throw new Error(`${opts.plugin.id} has changed: look at ${__filename}`);
    text = text.replaceAll(before, after);
  }
  writeFileSync(path, text);
};
