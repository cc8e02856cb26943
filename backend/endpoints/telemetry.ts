/*
 * Stores what applications send in state.reported and answers questions about use. Analytics and
 * diagnostics pass through addNew, which drops repeats by id; user events and installs are
 * appended as they come. The streak ping adds today to the account's streakDays, and streakRecord
 * works out the whole streak from that list on each request. The two proof routes store nothing.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import { Backend, bodyOf, callerOf, ok, optionalCaller, queryOf } from '../http';
import { formOf } from '../forms';
import { DAY } from '../plans';
import { Account } from '../state';

/** What applications report, and the counts that come of it. */
export function telemetryEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/user/events/', async (request) => {
    callerOf(state, request);
    state.reported.userEvents.push(bodyOf(request));
    return ok({});
  });

  app.post('/analytics/events/', async (request) => {
    callerOf(state, request);
    const { events } = bodyOf(request);
    const sent = Array.isArray(events) ? events : [];
    addNew(state.reported.analytics, sent, 'event_id');
    // Counts repeats as accepted too, so a client that sends a batch again sees all of it
    // acknowledged.
    return ok({ accepted: sent.length });
  });

  app.post('/attribution/install/', async (request) => {
    callerOf(state, request);
    state.reported.installs.push(bodyOf(request));
    return ok({});
  });

  app.post('/diagnostics/reports/', async (request, reply) => {
    const form = await formOf(request);
    // Diagnostics come as a form or as a plain body. Where a form has the same name in both
    // groups, the value from texts wins.
    const report = form ? { ...form.fields, ...form.texts } : bodyOf(request);
    addNew(state.reported.diagnostics, [report], 'client_report_id');
    // A report without an id gets one for the answer alone; the stored report stays as it was
    // sent. The short form of "3f9a1c77-..." is "3F9A1C".
    const id = String(report.client_report_id ?? randomUUID());
    return reply.status(201).send(ok({ id, short_id: id.slice(0, 6).toUpperCase() }));
  });

  app.get('/streak/', async (request) => ok(streakRecord(callerOf(state, request).account)));

  app.post('/streak/ping/', async (request) => {
    const { account } = callerOf(state, request);
    const { streakDays } = account.messaging;
    // A day is listed once however often the application pings.
    if (!streakDays.includes(dayOf(Date.now()))) streakDays.push(dayOf(Date.now()));
    return ok(streakRecord(account));
  });

  app.get('/social-proof/', async (request) => {
    // A missing, zero or non-numeric limit becomes 6; a larger one returns the whole list.
    const limit = Number(queryOf(request).limit) || 6;
    return ok({ items: PRAISE.slice(0, limit), users_total: 120_000 });
  });

  app.get('/protection-proof/', async (request) => {
    const caller = optionalCaller(state, request);
    return ok({ protected: queryOf(request).vpn_connected === 'true', account: caller?.account.id ?? null });
  });
}

/** Applications send again, under the same id, what they got no answer for. */
function addNew(reports: unknown[], sent: unknown[], idField: string): void {
  const idOf = (report: unknown) => (report as Record<string, unknown> | null)?.[idField];
  // Built once from the stored reports, so the check inside the loop needs no further search
  // through them.
  const known = new Set(reports.map(idOf));
  for (const report of sent) {
    const id = idOf(report);
    // A report without an id can't be recognised as a repeat and is kept. Adding each id
    // afterwards also catches repeats within one batch.
    if (id === undefined || !known.has(id)) reports.push(report);
    known.add(id);
  }
}

const PRAISE = ['Анна', 'Игорь', 'Мария', 'Павел', 'Ольга', 'Тимур'].map((name, index) => ({
  id: index + 1,
  name,
  text: 'Подключается с одного касания',
  rating: 5,
}));

/**
 * The calendar day in UTC. The streak code depends on this one form, both for comparing days and
 * for reading them back with Date.parse.
 */
const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10);

function streakRecord({ messaging }: Account) {
  const days = new Set(messaging.streakDays);
  const today = Date.now();
  // A day that has no ping yet doesn't break the streak: counting then starts from yesterday. With
  // pings yesterday and the day before, current is 2 until today ends.
  const lastDay = days.has(dayOf(today)) ? today : today - DAY;
  let current = 0;
  while (days.has(dayOf(lastDay - current * DAY))) current += 1;
  let best = 0;
  // Takes each day as the end of a run and counts backwards from it, so the longest run is found
  // whatever the order of the list. Date.parse reads such a day as midnight UTC, which agrees with
  // dayOf.
  for (const day of days) {
    let length = 1;
    while (days.has(dayOf(Date.parse(day) - length * DAY))) length += 1;
    best = Math.max(best, length);
  }
  // getUTCDay gives 0 for Sunday, and adding 6 modulo 7 turns it into days since Monday: Monday 0,
  // Wednesday 2, Sunday 6.
  const monday = today - ((new Date(today).getUTCDay() + 6) % 7) * DAY;
  // A single first day is "active", as a record needs a best above one. With current at 3,
  // protected_since lies two days before lastDay. Sorting the days as text puts them in order of
  // time, and days of this week still to come are false.
  return {
    current,
    best,
    last_used_date: [...days].sort().at(-1) ?? null,
    state: current === 0 ? 'broken' : current === best && best > 1 ? 'record' : 'active',
    protected_since: current > 0 ? dayOf(lastDay - (current - 1) * DAY) : null,
    week: Array.from({ length: 7 }, (_, index) => days.has(dayOf(monday + index * DAY))),
  };
}
