import assert from 'node:assert/strict';
import { test } from 'node:test';
import { decodeReply, decodeRequest, encodeReply, encodeRequest, type WireCall, WireError } from './wire.ts';

const lines = (args: unknown[], ...more: unknown[][]) =>
  encodeRequest(
    [args, ...more].map((list): WireCall => ({ service: 'dwrChatService', method: 'updateMarks', args: list })),
    { batchId: 3, page: '/chat/index?a=%20', scriptSessionId: 'abc/1-2' },
  ).split('\n');

test('a request is written line for line', () => {
  assert.deepEqual(lines([['a', 'b'], [1, 2], ['x'], 't']), [
    'callCount=1',
    'windowName=',
    'nextReverseAjaxIndex=0',
    'c0-scriptName=dwrChatService',
    'c0-methodName=updateMarks',
    'c0-id=0',
    'c0-e1=string:a',
    'c0-e2=string:b',
    'c0-param0=array:[reference:c0-e1,reference:c0-e2]',
    'c0-e3=number:1',
    'c0-e4=number:2',
    'c0-param1=array:[reference:c0-e3,reference:c0-e4]',
    'c0-e5=string:x',
    'c0-param2=array:[reference:c0-e5]',
    'c0-param3=string:t',
    'batchId=3',
    'instanceId=0',
    'page=%2Fchat%2Findex%3Fa%3D%2520',
    'scriptSessionId=abc/1-2',
    '',
  ]);
});

test('values are encoded by their kind', () => {
  const list = [1];
  const cases: [unknown[], string[]][] = [
    [['a b&c=d'], ['c0-param0=string:a%20b%26c%3Dd']],
    [[''], ['c0-param0=string:']],
    [['é\n"'], ['c0-param0=string:%C3%A9%0A%22']],
    [['\ud83d'], ['c0-param0=string:%EF%BF%BD']],
    [
      [null, undefined, true, 1.5, -3],
      [
        'c0-param0=null:null',
        'c0-param1=null:null',
        'c0-param2=boolean:true',
        'c0-param3=number:1.5',
        'c0-param4=number:-3',
      ],
    ],
    [[new Date(5)], ['c0-param0=date:5']],
    [
      [[], {}],
      ['c0-param0=array:[]', 'c0-param1=Object_Object:{}'],
    ],
    [
      [{ x: '1', y: [2] }],
      [
        'c0-e1=string:1',
        'c0-e3=number:2',
        'c0-e2=array:[reference:c0-e3]',
        'c0-param0=Object_Object:{x:reference:c0-e1, y:reference:c0-e2}',
      ],
    ],
    [
      [list, list],
      ['c0-e1=number:1', 'c0-param0=array:[reference:c0-e1]', 'c0-param1=reference:c0-param0'],
    ],
  ];
  for (const [args, expected] of cases) assert.deepEqual(lines(args).slice(6, -5), expected);
  // Elements are counted across the calls of a request.
  assert.ok(lines([['a', 'b']], [['c']]).includes('c1-e3=string:c'));
});

test('the server reads back what was sent', () => {
  const args = ['a=b\nc', 1.5, null, false, new Date(7), [['x'], { y: 'ü, {z}: [1]' }]];
  const { calls, batchId, page } = decodeRequest(lines(args).join('\n'));
  assert.deepEqual(calls, [{ service: 'dwrChatService', method: 'updateMarks', args }]);
  assert.deepEqual([batchId, page], [3, '/chat/index?a=%20']);
});

test('a malformed request is refused, whatever is wrong with it', () => {
  const body = (parameter: string) => `callCount=1\nc0-id=0\nc0-param0=${parameter}\nbatchId=0\n`;
  const nested = Array.from({ length: 50 }, (_, n) => `c0-e${n}=array:[reference:c0-e${n + 1}]`).join('\n');
  const bad = [
    '',
    'callCount=x\nbatchId=0',
    'callCount=999999\nbatchId=0',
    'callCount=1',
    body('string:%E0%A4'),
    body('array:[reference:c0-e9]'),
    body('function:x'),
    body('array:[string:x]'),
    `${body('reference:c0-e0')}${nested}`,
  ];
  const read = (text: string) => decodeRequest(text).calls.map(call => call.args);
  for (const text of bad) assert.throws(() => read(text), WireError, text.slice(0, 80));
  // A list that holds itself, and a field that would give a record what its sender chose.
  assert.ok(read(`${body('reference:c0-e1')}c0-e1=array:[reference:c0-e1]`));
  const role = 'c0-e1=Object_Object:{role:reference:c0-e2}\nc0-e2=string:A';
  assert.deepEqual(read(`${body('Object_Object:{__proto__:reference:c0-e1}')}${role}`), [[{}]]);
});

test('few bytes never stand for much', () => {
  const refer = (name: string, times: number) => `array:[${Array(times).fill(`reference:${name}`).join(',')}]`;
  const text = 'x'.repeat(100_000);
  const bodies = [
    `c0-param0=string:${text}x`,
    `c0-e1=string:${text}\nc0-param0=${refer('c0-e1', 30)}`,
    `c0-e1=string:x\nc0-param0=${refer('c0-e1', 5001)}`,
    `c0-e1=string:x\nc0-e2=${refer('c0-e1', 5000)}\n${Array.from({ length: 5 }, (_, n) => `c0-param${n}=${refer('c0-e1', 5000)}`).join('\n')}`,
    'x=\n'.repeat(3).concat(Array.from({ length: 20_001 }, (_, n) => `c0-param${n}=null:null`).join('\n')),
  ];
  for (const body of bodies)
    assert.throws(() => decodeRequest(`callCount=1\nbatchId=0\n${body}`).calls[0]?.args, WireError, body.slice(0, 60));
  assert.ok(
    decodeRequest(`callCount=1\nbatchId=0\nc0-param0=string:${encodeURIComponent('☃'.repeat(100_000))}`).calls[0]?.args,
  );
});

test('a reply is data, and names its batch and calls', () => {
  const text = encodeReply({
    batchId: 4,
    answers: [
      { id: 0, result: { text: '</script>\n//#DWR', when: new Date(9), none: null } },
      { id: 1, error: { message: 'No' } },
    ],
  });
  const { answers } = decodeReply(text, 4);
  assert.deepEqual(answers[0], { id: 0, result: { text: '</script>\n//#DWR', when: new Date(9), none: null } });
  assert.equal((answers[1] as { error: { message: string } }).error.message, 'No');
  assert.deepEqual(decodeReply(text, 5).answers, []);
});
