import assert from 'node:assert/strict';
import { test } from 'node:test';
import { videoOf } from './video-links.ts';

test('a video is found in every form of its link, and in nothing else', () => {
  for (const link of [
    'https://www.youtube.com/watch?v=WUvTyaaNkzM',
    ' https://m.youtube.com/watch?app=desktop&v=WUvTyaaNkzM&t=35s ',
    'youtube.com/watch?v=WUvTyaaNkzM#comments',
    'https://youtu.be/WUvTyaaNkzM?si=abc&t=4',
    'HTTPS://YOUTU.BE/WUvTyaaNkzM',
    'https://www.youtube.com/shorts/WUvTyaaNkzM?feature=share',
    'https://www.youtube-nocookie.com/embed/WUvTyaaNkzM',
    'https://www.youtube.com/live/WUvTyaaNkzM',
    'WUvTyaaNkzM',
    'The essence of calculus https://youtu.be/WUvTyaaNkzM?si=abc',
    '<iframe width="560" src="https://www.youtube.com/embed/WUvTyaaNkzM" title="Video"></iframe>',
  ])
    assert.equal(videoOf(link), 'WUvTyaaNkzM', link);
  const withoutVideo = {
    'an empty text': '',
    'a word': 'hello',
    'the site itself': 'https://www.youtube.com/',
    'a list of videos': 'https://www.youtube.com/watch?list=PL1',
    'another site': 'https://example.org/watch?v=WUvTyaaNkzM',
    'another site whose name begins alike': 'https://youtube.com.example.org/watch?v=WUvTyaaNkzM',
    'a script': 'javascript:alert(1)//youtu.be/WUvTyaaNkzM',
  };
  for (const [what, text] of Object.entries(withoutVideo)) assert.equal(videoOf(text), undefined, what);
});
