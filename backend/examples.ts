/*
 * Makes the sample content that is shown to users: an incident, messages and two surveys. Each
 * example has its Russian words in the main fields and the English ones under "english", and
 * inLanguage reduces the pair to one language. tellIncident and showMessage write into the given
 * control, while the surveys are constants built once by inBoth. The English part replaces whole
 * top-level fields, so nested objects in it must be complete.
 */
import { now } from './plans';
import type { RemoteControl } from './remoteControl';

type Words = Record<string, unknown>;

/** What the switches send to users: in Russian, with the English words beside it. */
interface Example extends Words {
  /**
   * Holds just the fields that differ by language; inLanguage takes the others from the main part.
   */
  english?: Words;
}

/** An example as the service would tell it to a user of that language. */
export function inLanguage({ english, ...example }: Example, language: string | undefined): Words {
  // Without a language the Russian words are used. "ru" and "ru-RU" match, "rus" doesn't because
  // of the word boundary. The merge is shallow: an English "content" replaces the Russian one as a
  // whole. The "english" field itself is taken out in both cases.
  return !language || /^ru\b/i.test(language) ? example : { ...example, ...english };
}

const INCIDENT_WORDS = {
  investigating: {
    russian: 'Проверяем, почему соединение работает медленнее обычного',
    english: 'We are checking why connections are slower than usual',
  },
  monitoring: { russian: 'Исправили, наблюдаем', english: 'Mended, we keep an eye on it' },
  resolved: { russian: 'Всё снова работает', english: 'Everything works again' },
};

export function tellIncident(control: RemoteControl, status: keyof typeof INCIDENT_WORDS): void {
  // The list holds at most the one incident stored below, so the first entry is the one to
  // continue; on the first call it is undefined.
  const [known] = control.incidents as Example[];
  const resolved = status === 'resolved';
  const { russian, english } = INCIDENT_WORDS[status];
  // The part that exists once per language. The new update goes in front of the earlier ones, and
  // each language passes its own history, so the two lists grow side by side without mixing.
  const told = (message: string, before: unknown) => ({
    summary: message,
    updates: [{ status, message, published_at: now() }, ...((before as object[]) ?? [])],
  });
  // An earlier incident passes on its id and start time, and its revision goes up by one: 1 on the
  // first call, 2 on the next. Summary and updates come from told, first in Russian and then again
  // inside "english".
  const incident = {
    id: known?.id ?? `incident-${Date.now()}`,
    revision: Number(known?.revision ?? 0) + 1,
    title: 'Сбой в работе серверов',
    details: 'Часть локаций может подключаться дольше обычного.',
    ...told(russian, known?.updates),
    english: {
      title: 'Trouble with our servers',
      details: 'Some locations may take longer to connect.',
      ...told(english, known?.english?.updates),
    },
    status,
    severity: resolved ? 'resolved' : 'degraded',
    action_url: 'https://status.corvath.example/',
    started_at: known?.started_at ?? now(),
    resolved_at: resolved ? now() : null,
  };
  // Replaces the list instead of adding to it, so a new status updates the incident and doesn't
  // appear as a second one.
  control.incidents = [incident];
}

export function showMessage(control: RemoteControl, surface: string): void {
  // Both languages are built here, so the icon, the actions and the link can't drift apart; just
  // the four texts differ.
  const message = (title: string, body: string, choose: string, later: string) => ({
    icon: '🎁',
    title,
    body,
    primary: { label: choose, action: 'open', deep_link: 'zavoruzazu://gift' },
    secondary: { label: later, action: 'dismiss' },
  });
  // The number in the key counts messages of all surfaces: with two already in the list, one for
  // "home" becomes "home-3".
  control.messages.push({
    key: `${surface}-${control.messages.length + 1}`,
    surface,
    content: message(
      'Подарите месяц другу',
      'Код придёт сразу после оплаты.',
      'Выбрать подарок',
      'Не сейчас',
    ),
    english: {
      content: message(
        'Give a friend a month',
        'The code comes right after the payment.',
        'Choose a gift',
        'Not now',
      ),
    },
  });
}

/** Both versions of a survey: its words stand beside each other, and everything else is the same. */
function inBoth(make: (say: (russian: string, english: string) => string) => Words & { key: string }) {
  // Calls make twice, with a picker that returns the first or the second text. The English result
  // is a full copy, schema included, as the shallow merge in inLanguage requires; keys, step ids
  // and option values come out the same in both.
  return { ...make((russian) => russian), english: make((_, english) => english) };
}

/**
 * Each text goes through say, and what stays outside it, such as ids and types, is shared by both
 * languages.
 */
export const SURVEY = inBoth((say) => ({
  key: 'first_week',
  version: 1,
  title: say('Как вам Corvath?', 'How do you like Corvath?'),
  schema: {
    steps: [
      { id: 'score', title: say('Оцените приложение', 'Rate the application'), type: 'rating_5' },
      { id: 'wish', title: say('Чего не хватает?', 'What is missing?'), type: 'free_text', optional: true },
    ],
  },
  display: { dismissible: true },
}));

/** Every kind of question; those who would leave are asked why, the others whom they would tell. */
export const BRANCHING_SURVEY = inBoth((say) => ({
  key: 'after_a_month',
  version: 1,
  title: say('Месяц с Corvath', 'A month with Corvath'),
  schema: {
    steps: [
      {
        id: 'stay',
        title: say('Останетесь с нами?', 'Will you stay with us?'),
        subtitle: say(
          'Ответ ни на что не влияет, кроме наших планов.',
          'Your answer changes nothing but our plans.',
        ),
        type: 'single_choice',
        options: [
          { value: 'yes', label: say('Да, всё нравится', 'Yes, I like it'), next: 'mood' },
          { value: 'unsure', label: say('Ещё не знаю', "I don't know yet") },
          { value: 'no', label: say('Нет', 'No'), next: 'reasons' },
        ],
      },
      {
        id: 'reasons',
        title: say('Что мешает?', 'What is in the way?'),
        type: 'multi_choice',
        next: 'wish',
        options: [
          { value: 'speed', label: say('Скорость', 'Speed') },
          { value: 'drops', label: say('Обрывы связи', 'Lost connections') },
          { value: 'price', label: say('Цена', 'The price') },
          {
            value: 'sites',
            label: say(
              'Не открываются нужные сайты и приложения',
              "Sites and applications that I need don't open",
            ),
          },
        ],
      },
      { id: 'mood', title: say('Как вам приложение?', 'How do you like the application?'), type: 'emoji_3' },
      {
        id: 'recommend',
        title: say('Посоветуете Corvath друзьям?', 'Would you recommend Corvath to friends?'),
        type: 'nps_0_10',
      },
      {
        id: 'again',
        title: say('Можно спросить вас ещё раз через полгода?', 'May we ask you again in half a year?'),
        type: 'boolean',
        next: 'end',
      },
      {
        id: 'wish',
        title: say('Что исправить первым?', 'What should we mend first?'),
        type: 'free_text',
        optional: true,
      },
    ],
  },
  display: { dismissible: true },
}));
