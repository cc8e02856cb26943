import type { ApiResponse } from './http';
import { api } from './transport';

const STALL_MS = 30_000;

/** Sends a form. It may take as long as pieces of it get through, and is never repeated by itself. */
export async function uploadForm(path: string, form: FormData): Promise<ApiResponse> {
  const stalled = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => stalled.abort(), STALL_MS);
  };
  wait();
  try {
    return await api.request({
      method: 'POST',
      path,
      body: form,
      timeout: 0,
      signal: stalled.signal,
      onUploadProgress: wait,
      _fallbackTried: true,
    });
  } finally {
    clearTimeout(timer);
  }
}
