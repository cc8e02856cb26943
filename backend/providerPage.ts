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
    const open = payment.status === 'pending' && payment.paidAt === null;
    const text = open ? 'Waiting for you' : payment.status === 'canceled' ? 'Declined' : 'Paid';
    const body = `
      <h1>${payment.amountRub} ₽</h1>
      <p>${escapeHtml(payment.title)}</p>
      <p role="status">${text}</p>
      <form method="post" ${open ? '' : 'hidden'}>
        <button formaction="/pay/${payment.id}/pay">Pay</button>
        <button formaction="/pay/${payment.id}/decline">Decline</button>
      </form>
      <p><a href="bank100000000111://pay/${payment.id}">Open the bank's application</a></p>
      <p><a href="http://shop.example/">Follow an unsupported link</a></p>
      <p><a href="${back}">Return to the application</a></p>`;
    return reply.type('text/html; charset=utf-8').send(htmlPage('Payment', body));
  });

  const settle = (paid: boolean) => async (request: Parameters<typeof param>[0], reply: FastifyReply) => {
    const payment = state.commerce.payments.get(param(request, 'id'));
    if (!payment) return reply.status(404).type('text/plain').send('payment not found');
    payOrDecline(state, payment, paid);
    return reply.redirect(`/pay/${payment.id}`, 303);
  };
  app.post('/pay/:id/pay', settle(true));
  app.post('/pay/:id/decline', settle(false));
}
