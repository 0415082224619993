/** SMS to numbers, and the track of those that a branch has sent. */
import { messageService } from '../../contract/services/messages.ts';
import { wireTime } from '../domain/clock.ts';
import { sendSms } from '../domain/messages.ts';
import { pageOf } from '../domain/pages.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

interface Sms {
  id: number;
  time: number;
  text: string;
  used: number;
  balance: number | null;
}
serve(messageService, {
  getSmsTrackCount: ({ branch }) => ({
    result: store.one<{ n: number }>('select count(*) n from sms where branch = ?', branch)!.n,
  }),
  getSmsTrack: ({ branch }, page) => ({
    schRes: pageOf<Sms>('select s.* from sms s where s.branch = ?', [branch], { of: 'sms s', by: 's.id' }, page).map(
      ({ id, time, text, used, balance }) => ({
        id: String(id),
        date: wireTime(time),
        text,
        used: String(used),
        balance: balance === null ? null : String(balance),
      }),
    ),
  }),
  sendSms({ branch }, { audience, text, to }) {
    const numbers = to.split(',').filter(Boolean);
    const fits = text.trim() && text.length <= 1000 && numbers.every(number => /^\d{10}$/.test(number));
    return audience === 'X' && fits ? (sendSms(branch, numbers, text.trim()) ?? {}) : invalid;
  },
});
