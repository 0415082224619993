import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  decodeReply,
  decodeRequest,
  encodeReply,
  encodeRequest,
  limits,
  marker,
  type WireCall,
  WireError,
} from './wire.ts';

/** The lines of a request with one call for each list of arguments. */
const requestLines = (...calls: unknown[][]) =>
  encodeRequest(
    calls.map((args): WireCall => ({ service: 'dwrChatService', method: 'updateMarks', args })),
    { batchId: 3, page: '/chat/index?a=%20', scriptSessionId: 'abc/1-2' },
  ).split('\n');

test('a request has one field in each line', () => {
  assert.deepEqual(requestLines([['a', 'b'], [1, 2], ['x'], 't']), [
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
    // Half an emoji can't be encoded, so it travels as the replacement character.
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
    // The second argument is the same list, so it refers to the first.
    [
      [list, list],
      ['c0-e1=number:1', 'c0-param0=array:[reference:c0-e1]', 'c0-param1=reference:c0-param0'],
    ],
  ];
  // The six lines before the parameters and the five behind them are the same in each request.
  for (const [args, expected] of cases) assert.deepEqual(requestLines(args).slice(6, -5), expected);
  // The numbers of elements go on from one call to the next.
  assert.ok(requestLines([['a', 'b']], [['c']]).includes('c1-e3=string:c'));
});

test('the server reads back what was sent', () => {
  // The texts contain characters that have a meaning in the format.
  const args = ['a=b\nc', 1.5, null, false, new Date(7), [['x'], { y: 'ü, {z}: [1]' }]];
  const { calls, batchId, page } = decodeRequest(requestLines(args).join('\n'));
  assert.deepEqual(calls, [{ service: 'dwrChatService', method: 'updateMarks', args }]);
  assert.deepEqual([batchId, page], [3, '/chat/index?a=%20']);
});

/** A request with these lines for the parameters of its only call. */
const requestWith = (lines: string) => `callCount=1\nbatchId=0\n${lines}`;
const readArgs = (request: string) => decodeRequest(request).calls[0]?.args;

test('a malformed request is refused', () => {
  const requestWithParam = (value: string) => requestWith(`c0-param0=${value}`);
  const nested = Array.from({ length: 50 }, (_, n) => `c0-e${n}=array:[reference:c0-e${n + 1}]`).join('\n');
  const innermost = 'c0-e50=string:x';
  const malformed = {
    'an empty request': '',
    'a number of calls that is no number': 'callCount=x\nbatchId=0',
    'too many calls': 'callCount=999999\nbatchId=0',
    'no `batchId`': 'callCount=1',
    'half a character': requestWithParam('string:%E0%A4'),
    'a reference to a missing field': requestWithParam('array:[reference:c0-e9]'),
    'an unknown type': requestWithParam('function:x'),
    'a value within a list, where only references may be': requestWithParam('array:[string:x]'),
    'lists within lists, 50 deep': requestWith(`c0-param0=reference:c0-e0\n${nested}\n${innermost}`),
  };
  for (const [fault, request] of Object.entries(malformed)) assert.throws(() => readArgs(request), WireError, fault);
});

test('a list that contains itself is read, and a field "__proto__" is ignored', () => {
  assert.ok(readArgs(requestWith('c0-param0=reference:c0-e1\nc0-e1=array:[reference:c0-e1]')));
  // With this prototype the argument would seem to have the role of an administrator.
  const prototype = 'c0-e1=Object_Object:{role:reference:c0-e2}\nc0-e2=string:A';
  assert.deepEqual(readArgs(requestWith(`c0-param0=Object_Object:{__proto__:reference:c0-e1}\n${prototype}`)), [{}]);
});

test("a short request can't expand to a large one", () => {
  /** A list that refers to the same field many times. */
  const listOf = (field: string, times: number) => `array:[${Array(times).fill(`reference:${field}`).join(',')}]`;
  const params = (count: number, value: string) =>
    Array.from({ length: count }, (_, index) => `c0-param${index}=${value}`).join('\n');
  const longestText = 'x'.repeat(limits.charactersInText);
  const tooLarge = {
    'a text that is too long': `c0-param0=string:${longestText}x`,
    'a list with the longest text 30 times': `c0-e1=string:${longestText}\nc0-param0=${listOf('c0-e1', 30)}`,
    'a list that is too long': `c0-e1=string:x\nc0-param0=${listOf('c0-e1', limits.itemsInList + 1)}`,
    'too many values in all lists together': `c0-e1=string:x\n${params(5, listOf('c0-e1', limits.itemsInList))}`,
    'too many parameters': params(limits.values + 1, 'null:null'),
  };
  for (const [fault, fields] of Object.entries(tooLarge))
    assert.throws(() => readArgs(requestWith(fields)), WireError, fault);
  // The limit is for the text itself: when a snowman is encoded, it takes nine characters.
  assert.ok(readArgs(requestWith(`c0-param0=string:${encodeURIComponent('☃'.repeat(limits.charactersInText))}`)));
});

test('a reply is read as data, and only by the request that it answers', () => {
  // The text looks like the end of a script and the first line of another reply, and has a line separator of Unicode.
  const result = { text: `</script>\n${marker}\u2028`, when: new Date(9), none: null };
  const text = encodeReply({
    batchId: 4,
    answers: [
      { id: 0, result },
      { id: 1, error: { message: 'No' } },
    ],
  });
  const { answers } = decodeReply(text, 4);
  assert.deepEqual(answers[0], { id: 0, result });
  assert.equal((answers[1] as { error: { message: string } }).error.message, 'No');
  const otherBatch = 5;
  assert.deepEqual(decodeReply(text, otherBatch).answers, []);
});
