import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { buildSettings } from '../buildSettings';
import type { WebPageProps } from './types';

interface LoadedPage {
  url: string;
  html: string;
}

/**
 * A browser's frame loads without asking. So the page is fetched and drawn here, and what the user follows on it is
 * asked about first. The development backend plays whoever the page belongs to.
 */
export function WebPage({ url, shouldLoad, onNavigate, onError, loading }: WebPageProps) {
  const [page, setPage] = useState<LoadedPage | null>(null);
  const latest = useRef(0);

  const load = (target: string, form?: HTMLFormElement) => {
    if (!shouldLoad(target)) return;
    const turn = ++latest.current;
    fetchPage(target, form ? 'POST' : 'GET').then(
      (html) => {
        if (turn !== latest.current) return;
        setPage({ url: target, html });
        onNavigate(target);
      },
      () => {
        if (turn === latest.current) onError(target);
      },
    );
  };
  const start = useEffectEvent(load);
  useEffect(() => start(url), [url]);

  if (!page) return loading;
  const follow = (event: Event, address: string | null | undefined, form?: HTMLFormElement) => {
    event.preventDefault();
    if (address) load(new URL(address, page.url).href, form);
  };
  return (
    <iframe
      key={page.url + page.html}
      title={page.url}
      srcDoc={page.html}
      // Its scripts never run; the listeners below are this page's own.
      sandbox="allow-same-origin"
      style={{ border: 0, width: '100%', height: '100%', flex: 1, background: 'white' }}
      onLoad={({ currentTarget }) => {
        const content = currentTarget.contentDocument;
        content?.addEventListener('click', (event) => {
          const target = event.target as Element;
          const link = target.closest('a');
          const button = target.closest('button');
          if (link) follow(event, link.getAttribute('href'));
          else if (button?.form) follow(event, button.getAttribute('formaction'), button.form);
        });
      }}
    />
  );
}

async function fetchPage(url: string, method: string): Promise<string> {
  if (url === 'about:blank') return '';
  const { pathname, search } = new URL(url);
  const answer = await fetch(new URL(pathname + search, buildSettings.API_BASE_URL || location.origin), {
    method,
  });
  if (!answer.ok) throw new Error(`No page at ${url}`);
  return answer.text();
}
