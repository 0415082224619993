/** A push service for tests, with phones that decrypt the notifications they get. */
import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import type { Alert } from '../contract/topics.ts';
import type { Phone } from './push-service.ts';

/** Decrypts a message as RFC 8291 describes it: a salt, the record size, the sender's key, and a single record. */
function decrypt(sealed: Buffer, phoneKeys: ReturnType<typeof createECDH>, secret: Buffer) {
  const salt = sealed.subarray(0, 16);
  // The bytes from 16 to 20 are the record size and the length of the sender's key.
  const senderKey = sealed.subarray(21, 86);
  const encryptedRecord = sealed.subarray(86);
  /** Derives a key for one purpose from the bytes in `from` and a salt. */
  const derive = (from: Buffer, keySalt: Buffer, purpose: string, length: number, ...more: Buffer[]) =>
    Buffer.from(hkdfSync('sha256', from, keySalt, Buffer.concat([Buffer.from(`${purpose}\0`), ...more]), length));
  const sharedSecret = phoneKeys.computeSecret(senderKey);
  const keyMaterial = derive(sharedSecret, secret, 'WebPush: info', 32, phoneKeys.getPublicKey(), senderKey);
  const opener = createDecipheriv(
    'aes-128-gcm',
    derive(keyMaterial, salt, 'Content-Encoding: aes128gcm', 16),
    derive(keyMaterial, salt, 'Content-Encoding: nonce', 12),
  );
  // The last 16 bytes of the record prove that nobody has changed it.
  opener.setAuthTag(encryptedRecord.subarray(-16));
  const text = Buffer.concat([opener.update(encryptedRecord.subarray(0, -16)), opener.final()]);
  // The last byte only marks the end of the text.
  return text.subarray(0, -1).toString();
}

export async function startPushService() {
  /** The phones by the path of their address, as "/0". `status` is what the push service answers for a phone. */
  const phones = new Map<string, { status: number; take(sealed: Buffer): void }>();
  const server = createServer(async (request, response) => {
    const phone = phones.get(request.url!)!;
    const sealed = await buffer(request);
    // With the status 0 the push service never answers.
    if (!phone.status) return;
    // As on a real push service, only notifications that the server has signed reach the phone.
    if (phone.status < 300 && /^vapid t=/.test(request.headers.authorization ?? '')) phone.take(sealed);
    response.writeHead(phone.status).end();
  });
  await once(server.listen(0, 'localhost'), 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    /** Creates a phone. The push service answers with `status` when it gets a notification for it. */
    phone(status = 201) {
      const phoneKeys = createECDH('prime256v1');
      const key = phoneKeys.generateKeys('base64url');
      const secret = randomBytes(16);
      const path = `/${phones.size}`;
      const received: Alert[] = [];
      phones.set(path, { status, take: sealed => received.push(JSON.parse(decrypt(sealed, phoneKeys, secret))) });
      const subscription: Phone = {
        address: `http://localhost:${port}${path}`,
        key,
        secret: secret.toString('base64url'),
      };
      return { subscription, received };
    },
    end() {
      server.closeAllConnections();
      server.close();
    },
  };
}
