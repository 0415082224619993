/** The demo's library of videos. */
import { letterOf } from '../../contract/kinds.ts';
import { type VideoAudience, videoAudience } from '../../contract/services/videos.ts';
import { dayLength, now } from '../domain/clock.ts';
import { store } from '../store/store.ts';

/** A line has the video's id at the public video site, and its title. */
const mathematics = `
WUvTyaaNkzM The essence of calculus
EK32jo7i5LQ Why do prime numbers make these spirals?
fNk_zzaMoSs Vectors, what even are they?
kYB8IZa5AuE Linear transformations and matrices
spUNpyF58BY But what is the Fourier transform?
r6sGWTCMz2k But what is a Fourier series?
aircAruvnKk But what is a neural network?
p_di4Zn4wz4 Differential equations, studying the unsolvable
d-o3eB9sfls Why is pi here? And why is it squared?
HEfHFsfGXjs The most unexpected answer to a counting puzzle`;

export function fillVideos(branch: number) {
  const { organisation } = store.one<{ organisation: number }>('select organisation from branch where id = ?', branch)!;
  const addCategory = (name: string, audience: VideoAudience) =>
    store.add('video_category', {
      organisation,
      branch,
      name,
      language: 'English',
      audience: letterOf(videoAudience, audience),
    });
  const category = addCategory('Mathematics you can see', 'everybody');
  for (const line of mathematics.trim().split('\n')) {
    const [video = '', ...title] = line.split(' ');
    store.addWithoutId('library_video', {
      category,
      video,
      title: title.join(' '),
      published: 1,
      time: now() - dayLength,
    });
  }
  addCategory('For new teachers', 'staff');
}
