/*
 * Serves a simulated payment page over the shared payment state. The GET route draws the payment
 * as it stands; each button posts to its own route, which hands the choice to payOrDecline and
 * sends the browser back to the page. The page keeps no state of its own, and a repeated press
 * changes nothing once the payment is paid or canceled.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { Backend, param } from './http';
import { payOrDecline } from './payments';
import { escapeHtml, htmlPage } from './html';

/** Plays the payment provider: one page a payment, where the user pays, declines or goes astray. */
export function providerPage(app: FastifyInstance, { state }: Backend): void {
  app.get('/pay/:id', async (request, reply) => {
    const payment = state.commerce.payments.get(param(request, 'id'));
    if (!payment) return reply.status(404).type('text/plain').send('payment not found');
    const back = `zavoruzazu://payment-return?payment_id=${payment.id}`;
    // A paid payment stays pending until its success delay has passed, so paidAt is checked too:
    // the buttons go away at once and the text says "Paid".
    const open = payment.status === 'pending' && payment.paidAt === null;
    const text = open ? 'Waiting for you' : payment.status === 'canceled' ? 'Declined' : 'Paid';
    const body = `${STYLE}<main>
      <p>${escapeHtml(payment.title)}</p>
      <h1>${payment.amountRub.toLocaleString('ru-RU')} ₽</h1>
      <p role="status">${text}</p>
      <form method="post" ${open ? '' : 'hidden'}>
        <button formaction="/pay/${payment.id}/pay">Pay</button>
        <button formaction="/pay/${payment.id}/decline">Decline</button>
      </form>
      <nav>
        <a href="bank100000000111://pay/${payment.id}">Open the bank's application</a>
        <a href="http://shop.example/">Follow an unsupported link</a>
        <a href="${back}">Return to the application</a>
      </nav></main>`;
    return reply.type('text/html; charset=utf-8').send(htmlPage('Payment', body));
  });

  const settle = (paid: boolean) => async (request: Parameters<typeof param>[0], reply: FastifyReply) => {
    const payment = state.commerce.payments.get(param(request, 'id'));
    if (!payment) return reply.status(404).type('text/plain').send('payment not found');
    payOrDecline(state, payment, paid);
    // 303 makes the browser fetch the page with GET, so reloading it doesn't post the choice
    // again.
    return reply.redirect(`/pay/${payment.id}`, 303);
  };
  app.post('/pay/:id/pay', settle(true));
  app.post('/pay/:id/decline', settle(false));
}

/**
 * Read only when a request is served, after the module has run, so it may stand below its use.
 */
const STYLE = `<style>
  main { max-width: 24rem; margin: 0 auto; text-align: center; }
  main p { margin: 0; opacity: .7; } main h1 { font-size: 2.4rem; line-height: 1.3; margin: 0; }
  form { margin: 1.5rem 0 0; } form button { width: 100%; margin: 0 0 .6rem; padding: .9rem; border-radius: 1rem; font-weight: 600; }
  form button:first-child { background: #6a54e6; border-color: #6a54e6; color: #fff; }
  nav { display: grid; gap: .9rem; margin-top: 1.5rem; padding-top: 1.5rem; border-top: 1px solid #8883; }
  a { color: inherit; }
</style>`;
