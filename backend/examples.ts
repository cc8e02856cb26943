import { now } from './plans';
import type { RemoteControl } from './remoteControl';

type Words = Record<string, unknown>;

/** What the switches send to users: in Russian, with the English words beside it. */
interface Example extends Words {
  english?: Words;
}

/** An example as the service would tell it to a user of that language. */
export function inLanguage({ english, ...example }: Example, language: string | undefined): Words {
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
  const [known] = control.incidents as Example[];
  const resolved = status === 'resolved';
  const { russian, english } = INCIDENT_WORDS[status];
  const told = (message: string, before: unknown) => ({
    summary: message,
    updates: [{ status, message, published_at: now() }, ...((before as object[]) ?? [])],
  });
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
  control.incidents = [incident];
}

export function showMessage(control: RemoteControl, surface: string): void {
  const message = (title: string, body: string, choose: string, later: string) => ({
    icon: '🎁',
    title,
    body,
    primary: { label: choose, action: 'open', deep_link: 'zavoruzazu://gift' },
    secondary: { label: later, action: 'dismiss' },
  });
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

export const SURVEY = {
  key: 'first_week',
  version: 1,
  title: 'Как вам Corvath?',
  schema: {
    steps: [
      { id: 'score', title: 'Оцените приложение', type: 'rating_5' },
      { id: 'wish', title: 'Чего не хватает?', type: 'free_text', optional: true },
    ],
  },
  display: { dismissible: true },
};

/** Every kind of question; those who would leave are asked why, the others whom they would tell. */
export const BRANCHING_SURVEY = {
  key: 'after_a_month',
  version: 1,
  title: 'Месяц с Corvath',
  schema: {
    steps: [
      {
        id: 'stay',
        title: 'Останетесь с нами?',
        subtitle: 'Ответ ни на что не влияет, кроме наших планов.',
        type: 'single_choice',
        options: [
          { value: 'yes', label: 'Да, всё нравится', next: 'mood' },
          { value: 'unsure', label: 'Ещё не знаю' },
          { value: 'no', label: 'Нет', next: 'reasons' },
        ],
      },
      {
        id: 'reasons',
        title: 'Что мешает?',
        type: 'multi_choice',
        next: 'wish',
        options: [
          { value: 'speed', label: 'Скорость' },
          { value: 'drops', label: 'Обрывы связи' },
          { value: 'price', label: 'Цена' },
          { value: 'sites', label: 'Не открываются нужные сайты и приложения' },
        ],
      },
      { id: 'mood', title: 'Как вам приложение?', type: 'emoji_3' },
      { id: 'recommend', title: 'Посоветуете Corvath друзьям?', type: 'nps_0_10' },
      { id: 'again', title: 'Можно спросить вас ещё раз через полгода?', type: 'boolean', next: 'end' },
      { id: 'wish', title: 'Что исправить первым?', type: 'free_text', optional: true },
    ],
  },
  display: { dismissible: true },
};
