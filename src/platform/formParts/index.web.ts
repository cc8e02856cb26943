/*
 * Appends files as blobs; a picked file is first read from its `uri`, and a read that rejects
 * appends nothing.
 */
import type { FormParts } from './types';

export const formParts: FormParts = {
  appendText(form, field, { text, filename }) {
    form.append(field, new Blob([text], { type: 'text/plain' }), filename);
  },
  async appendFile(form, field, { uri, name, type }) {
    const content = await (await fetch(uri)).blob();
    form.append(field, new Blob([content], { type }), name);
  },
};
