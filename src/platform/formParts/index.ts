import type { FormParts } from './types';

/** The device's forms take files by description, not as blobs; a part with `string` is sent as that text. */
export const formParts: FormParts = {
  appendText(form, field, { text, filename }) {
    form.append(field, { string: text, name: filename, type: 'text/plain' } as unknown as string);
  },
  async appendFile(form, field, { uri, name, type }) {
    form.append(field, { uri, name, type } as unknown as string);
  },
};
