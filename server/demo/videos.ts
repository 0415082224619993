/** The demo's library of videos. */
import { dayLength, now } from '../domain/clock.ts';
import { store } from '../store/store.ts';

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
  const add = (name: string, language: string, audience: string) =>
    store.insert(
      `insert into video_category(organisation, branch, name, language, audience)
       select organisation, id, ?, ?, ? from branch where id = ?`,
      name,
      language,
      audience,
      branch,
    );
  const films = add('Mathematics you can see', 'English', 'A');
  for (const line of mathematics.trim().split('\n')) {
    store.run(
      'insert into library_video(category, video, title, published, time) values (?, ?, ?, 1, ?)',
      films,
      line.slice(0, 11),
      line.slice(12),
      now() - dayLength,
    );
  }
  add('For new teachers', 'English', 'E');
}
