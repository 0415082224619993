/** The ways out of the house: an SMS goes by the HTTP call that the settings describe, mail by a mail server. */
import { createTransport } from 'nodemailer';
import type { Channel } from './domain/outbox.ts';
import { settings } from './settings.ts';

const longestWait = 10_000;

/** Puts number and text where the pattern has {to} and {text}, encoded as an address or a JSON text needs it. */
const fillPattern = (pattern: string, to: string, text: string, encode: (value: string) => string) =>
  pattern.replace(/\{(to|text)\}/g, (_, name) => encode(name === 'to' ? to : text));
const isJson = (body: string) => /^\s*[{[]/.test(body);
const inJson = (value: string) => JSON.stringify(value).slice(1, -1);

async function sendSms(to: string, text: string) {
  const { url, body, headers, answer } = settings.sms;
  const response = await fetch(fillPattern(url, to, text, encodeURIComponent), {
    method: body ? 'POST' : 'GET',
    headers: {
      ...(body ? { 'Content-Type': isJson(body) ? 'application/json' : 'application/x-www-form-urlencoded' } : {}),
      ...Object.fromEntries(headers.map(header => /^([^:]*):\s*(.*)$/.exec(header)!.slice(1) as [string, string])),
    },
    body: body ? fillPattern(body, to, text, isJson(body) ? inJson : encodeURIComponent) : undefined,
    signal: AbortSignal.timeout(longestWait),
  });
  // The answer can repeat the message, which must not stand in an error or a log.
  const said = await response.text();
  if (!response.ok) throw new Error(`The gateway answered with ${response.status}.`);
  if (!said.includes(answer)) throw new Error('The gateway did not answer as ORVELLIUM_SMS_ANSWER says.');
}

let mailer: ReturnType<typeof createTransport> | undefined;
async function sendMail(to: string, text: string) {
  const { server, from } = settings.mail;
  mailer ??= createTransport({ url: server, connectionTimeout: longestWait, socketTimeout: longestWait });
  await mailer.sendMail({ from, to, subject: 'Orvellium', text });
}

/** Whether the settings name a way for such messages. */
export const canDeliver = (channel: Channel) => !!(channel === 'sms' ? settings.sms.url : settings.mail.server);
export const sendMessage = (channel: Channel, to: string, text: string) =>
  channel === 'sms' ? sendSms(to, text) : sendMail(to, text);
