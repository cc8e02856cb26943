/**
 * Builds HTML as strings: escapeHtml turns five characters that matter in markup into numeric
 * references, so an ampersand becomes &#38;, and htmlPage wraps a body in a styled document. Only
 * the title is escaped there; the body goes in as markup, so callers must escape the text they put
 * into it.
 */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

export function htmlPage(title: string, body: string): string {
  return `<!doctype html><html lang="en"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  body { max-width: 60rem; margin: 2rem auto; padding: 0 1rem; }
  h1 { font-size: 1.5rem; } h2 { font-size: 1rem; margin: 1.5rem 0 .5rem; }
  button { font: inherit; padding: .45rem .8rem; margin: 0 .3rem .4rem 0; border: 1px solid #8886; border-radius: .5rem;
    background: #8882; color: inherit; cursor: pointer; }
  button[aria-pressed=true] { background: #2f7d5b; color: #fff; }
  table { border-collapse: collapse; width: 100%; } td, th { text-align: left; padding: .3rem .6rem .3rem 0;
    border-bottom: 1px solid #8883; vertical-align: top; overflow-wrap: anywhere; }
</style></head><body>${body}</body></html>`;
}
