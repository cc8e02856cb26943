import { now } from './plans';
import type { RemoteControl } from './remoteControl';

/** What the switches send to users. */
export function tellIncident(control: RemoteControl, status: string, message: string): void {
  const [known] = control.incidents;
  const resolved = status === 'resolved';
  const updates = [{ status, message, published_at: now() }, ...((known?.updates as object[]) ?? [])];
  const incident = {
    id: known?.id ?? `incident-${Date.now()}`,
    revision: updates.length,
    title: 'Сбой в работе серверов',
    summary: message,
    details: 'Часть локаций может подключаться дольше обычного.',
    status,
    severity: resolved ? 'resolved' : 'degraded',
    action_url: 'https://status.corvath.example/',
    started_at: known?.started_at ?? now(),
    resolved_at: resolved ? now() : null,
    updates,
  };
  control.incidents = [incident];
}

export function showMessage(control: RemoteControl, surface: string): void {
  control.messages.push({
    key: `${surface}-${control.messages.length + 1}`,
    surface,
    content: {
      icon: '🎁',
      title: 'Подарите месяц другу',
      body: 'Код придёт сразу после оплаты.',
      primary: { label: 'Выбрать подарок', action: 'open', deep_link: 'zavoruzazu://gift' },
      secondary: { label: 'Не сейчас', action: 'dismiss' },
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
