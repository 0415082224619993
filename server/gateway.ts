/** Sends SMS, by the HTTP request that the settings describe, and mail, by the mail server that they name. */
import { createTransport } from 'nodemailer';
import type { Channel } from './domain/outbox.ts';
import { settings } from './settings.ts';

/** Milliseconds after which a gateway that doesn't answer counts as failed. */
const longestWait = 10_000;

/** Replaces {to} and {text} in a pattern. `encode` escapes them for an address or for JSON. */
const fillPattern = (pattern: string, to: string, text: string, encode: (value: string) => string) =>
  pattern.replace(/\{(to|text)\}/g, (_, name) => encode(name === 'to' ? to : text));
const isJson = (body: string) => /^\s*[{[]/.test(body);
const escapeForJson = (value: string) => JSON.stringify(value).slice(1, -1);
/** Splits a header from the settings, such as "Authorization: Basic abc", into its name and its value. */
const splitHeader = (header: string) => /^([^:]*):\s*(.*)$/.exec(header)!.slice(1) as [name: string, value: string];

/** Thrown when a gateway has answered but not taken the message. */
class Refused extends Error {}
/**
 * Why a message could not be sent, for the log and for /health, which anybody can read. The messages of other errors can
 * contain the whole request: the person's number, the text and the gateway's key. So only the codes of these errors are
 * returned, such as "ENOTFOUND" for a wrong address.
 */
export function reasonOf(error: unknown) {
  if (error instanceof Refused) return error.message;
  const { name, code, cause } = error as { name: string; code?: string; cause?: { code?: string } };
  if (name === 'TimeoutError') return `No answer came within ${longestWait / 1000} seconds.`;
  return cause?.code ?? code ?? 'The request could not be made.';
}

async function sendSms(to: string, text: string) {
  const { url, body, headers, answer: textOfSuccess } = settings.sms;
  const response = await fetch(fillPattern(url, to, text, encodeURIComponent), {
    method: body ? 'POST' : 'GET',
    headers: {
      ...(body ? { 'Content-Type': isJson(body) ? 'application/json' : 'application/x-www-form-urlencoded' } : {}),
      ...Object.fromEntries(headers.map(splitHeader)),
    },
    body: body ? fillPattern(body, to, text, isJson(body) ? escapeForJson : encodeURIComponent) : undefined,
    signal: AbortSignal.timeout(longestWait),
  });
  // The gateway's answer can repeat the message, so neither an error nor the log may quote it.
  const responseText = await response.text();
  if (!response.ok) throw new Refused(`The gateway answered with ${response.status}.`);
  // Some gateways answer with status 200 even after a failure. For these, the settings have the text with which the
  // gateway says that it has sent the SMS. For other gateways the text is empty, so every answer includes it.
  if (!responseText.includes(textOfSuccess))
    throw new Refused('The gateway did not answer as ORVELLIUM_SMS_ANSWER says.');
}

let mailer: ReturnType<typeof createTransport> | undefined;
async function sendMail(to: string, text: string) {
  const { server, from } = settings.mail;
  mailer ??= createTransport({ url: server, connectionTimeout: longestWait, socketTimeout: longestWait });
  await mailer.sendMail({ from, to, subject: 'Orvellium', text });
}

/** Whether the settings name a gateway for SMS, or a mail server for mail. */
export const canDeliver = (channel: Channel) => !!(channel === 'sms' ? settings.sms.url : settings.mail.server);
export async function sendMessage(to: string, channel: Channel, text: string) {
  if (!canDeliver(channel)) throw new Refused('No gateway is set.');
  await (channel === 'sms' ? sendSms(to, text) : sendMail(to, text));
}
