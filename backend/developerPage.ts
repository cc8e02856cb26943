/*
 * Shows the backend's state and changes it by hand or from a test, through routes under "/dev".
 * They work directly on the one state object, so a change counts from the next request on. What
 * can be seen comes from summary, both as JSON and as the tables of the page, and the page's
 * buttons post to the same routes that tests call. The routes under "/dev/telegram" play the part
 * of the bot that confirms a sign-in.
 */
import type { FastifyInstance } from 'fastify';
import { URL_SCHEME } from '../src/core/constants';
import { openPairings } from './endpoints/joining';
import { confirmInTelegram, newTelegramToken } from './endpoints/signIn';
import { escapeHtml, htmlPage } from './html';
import { Backend, bodyOf, Json, ok, param, queryOf, Refusal, text } from './http';
import type { Fault } from './remoteControl';
import { usedSlots } from './accounts';
import { planStatus } from './plans';
import { BackendState, createState } from './state';
import { latestAccount, SWITCHES, turnSwitch } from './switches';

/** The switches: a page for a person at "/dev/", JSON below it for tests that run outside of this process. */
export function developerPage(app: FastifyInstance, { state }: Backend): void {
  app.get('/dev/', async (_request, reply) =>
    reply.type('text/html; charset=utf-8').send(htmlPage('Corvath backend', pageBody(state))),
  );
  app.get('/dev', async (_request, reply) => reply.redirect('/dev/'));

  app.get('/dev/state', async () => ok(summary(state)));

  // The account is optional: an empty text becomes undefined, which leaves the choice to
  // turnSwitch.
  app.post('/dev/switch/:name', async (request) => {
    const name = param(request, 'name');
    // One false result stands for both failures, hence the two reasons in the message.
    if (!turnSwitch(state, name, text(bodyOf(request), 'account') || undefined)) {
      throw new Refusal(404, 'not_found', `No switch "${name}", or no account yet`);
    }
    return ok(summary(state));
  });

  app.patch('/dev/control', async (request) => {
    // The merge is shallow: a field in the body replaces the old value whole, lists and nested
    // objects included, and fields that are not named stay. Sending only "faults" thus swaps the
    // entire list, while the route below adds to it.
    Object.assign(state.control, bodyOf(request));
    return ok(state.control);
  });

  app.post('/dev/faults', async (request) => {
    const fault = bodyOf(request) as unknown as Fault;
    if (typeof fault.path !== 'string') throw new Refusal(400, 'invalid_request', 'A fault needs a path');
    state.control.faults.push(fault);
    return ok(state.control.faults);
  });

  app.post('/dev/reset', async () => {
    // Overwritten in place, because every route here holds a reference to this very object.
    // Putting a new object in its stead would leave them working on the old one. The control
    // settings start over as well.
    Object.assign(state, createState());
    return ok({});
  });

  app.get('/dev/telegram', async (request, reply) => {
    // Travels through the form's hidden field to the POST route below, which looks it up. It comes
    // from the address, so it is escaped before it enters the attribute.
    const start = queryOf(request).start ?? '';
    const body = `<h1>Corvath bot</h1><p>Confirm that it is you who signs in?</p>
      <form method="post" action="/dev/telegram">
        <input type="hidden" name="start" value="${escapeHtml(start)}">
        <label>Telegram id <input name="telegram_id" value="700100"></label> <button>Confirm</button>
      </form>`;
    return reply.type('text/html; charset=utf-8').send(htmlPage('Corvath bot', body));
  });

  app.post('/dev/telegram', async (request, reply) => {
    const body = bodyOf(request);
    // The same id that the form suggests, so a test may leave it out and still get the same
    // Telegram user each time.
    const telegramId = text(body, 'telegram_id') || '700100';
    // Tells whether the start value was recognised; the token is made in either case.
    const known = confirmInTelegram(state, text(body, 'start'), telegramId);
    const token = newTelegramToken(state, telegramId);
    // A browser's form names text/html among the types it accepts and gets a page; other clients
    // get the token as JSON.
    if (!request.headers.accept?.includes('text/html')) return ok({ confirmed: known, token });
    const words = known ? 'Confirmed. Go back to the application.' : 'This link is no longer valid.';
    const page = `<h1>Corvath bot</h1><p role="status">${words}</p>
      <p><a href="zavoruzazu://auth?token=${token}">Open the application</a></p>`;
    return reply.type('text/html; charset=utf-8').send(htmlPage('Corvath bot', page));
  });
}

/**
 * The rows are flat on purpose of the tables: table takes the keys as headings and their order as
 * the order of columns, so renaming or moving a key here changes the page too. The slots are
 * already put in words, such as "2 of 3". Of the requests only the last thirty are given.
 */
function summary(state: BackendState): Json {
  return {
    control: state.control,
    latestAccount: latestAccount(state)?.id ?? null,
    accounts: [...state.accounts.values()].map((account) => ({
      id: account.id,
      name: account.name,
      email: account.email,
      telegramId: account.telegramId,
      status: planStatus(account.plan),
      endsAt: account.plan.endsAt,
      devices: `${usedSlots(account)} of ${account.plan.maxDevices}`,
    })),
    emails: [...state.emailCodes.values()].map(({ email, code, linkToken }) => ({ email, code, linkToken })),
    pairings: openPairings(state),
    payments: [...state.commerce.payments.values()].map(({ id, title, amountRub, status }) => ({
      id,
      title,
      amountRub,
      status,
    })),
    requests: state.requests.slice(-30).map(({ origin, method, path, status }) => ({
      origin,
      method,
      path,
      status,
    })),
  };
}

function pageBody(state: BackendState): string {
  // A set keeps the order of insertion, so the groups appear in the order in which SWITCHES first
  // names them.
  const groups = new Set(Object.values(SWITCHES).map(({ group }) => group));
  const buttons = [...groups].map((group) => {
    const switches = Object.entries(SWITCHES).filter(([, one]) => one.group === group);
    const row = switches.map(([name, { label, isOn }]) => {
      // Only a switch that can tell its position gets the pressed state; the others are plain
      // actions.
      const pressed = isOn ? ` aria-pressed="${isOn(state)}"` : '';
      return `<button data-post="/dev/switch/${name}"${pressed}>${escapeHtml(label)}</button>`;
    });
    return `<h2>${escapeHtml(group)}</h2><div>${row.join('')}</div>`;
  });
  // The cast picks out the lists; the other fields of the summary are not tables.
  const { accounts, emails, pairings, payments, requests } = summary(state) as Record<string, Json[]>;
  // Reversing puts the newest request first. It touches only the array that summary has just made,
  // not the log in the state. One listener serves all buttons, finding the address in data-post,
  // and reloads the page to show the new state.
  return `<h1>Corvath backend</h1>
    <p>Account switches change the account that signed in last. Sign-in codes by e-mail: ${escapeHtml(state.control.emailCode)}.</p>
    ${buttons.join('')}
    ${table('Accounts', accounts!)}${table('E-mails', emails!)}${table('TVs that wait for a phone', pairings!)}${table('Payments', payments!)}
    ${table('Latest requests', requests!.reverse())}
    <h2>Everything</h2><div><button data-post="/dev/reset">Forget all accounts</button></div>
    <script>
      addEventListener('click', async ({ target }) => {
        const path = target.dataset?.post;
        if (!path) return;
        const answer = await fetch(path, { method: 'POST' });
        if (answer.ok) location.reload();
        else alert((await answer.json()).error);
      });
    </script>`;
}

/**
 * The first row sets the headings, so all rows need the same keys in the same order. Without rows
 * there is no table, not even its title.
 */
function table(title: string, rows: Json[]): string {
  const [first] = rows;
  if (!first) return '';
  const cells = (tag: string, values: unknown[]) =>
    `<tr>${values.map((value) => `<${tag}>${cellOf(String(value ?? ''))}</${tag}>`).join('')}</tr>`;
  const body = rows.map((row) => cells('td', Object.values(row))).join('');
  return `<h2>${title}</h2><table>${cells('th', Object.keys(first))}${body}</table>`;
}

/** A link of the application opens it on the browser's phone. */
function cellOf(text: string): string {
  // Other texts become plain escaped cells.
  if (!text.startsWith(`${URL_SCHEME}://`)) return escapeHtml(text);
  // The same text is encoded for the query and escaped for the page, since the two places have
  // different special characters.
  return `<a href="/?link=${encodeURIComponent(text)}" target="_blank">${escapeHtml(text)}</a>`;
}
