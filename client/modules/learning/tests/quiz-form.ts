/** The form for a question of a quiz: its text, its options, and which of them is the right one. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { limits, type Test, type TestQuestion, unusedOption } from '../../../../contract/services/tests.ts';
import { createForm } from '../../../kit/form.ts';
import { findInvalidOption, optionBoxes, optionsToWrite } from '../options-to-write.ts';
import { isScheduled } from './facts.ts';

/** Questions and options are numbered from 1. */
export const numberOf = (index: number) => index + 1;

export function createQuestionForm(test: Test) {
  /** In a scheduled quiz only the right answers can be changed. */
  const areTextsFixed = () => isScheduled(test);
  const form = createForm([
    {
      name: 'text',
      label: 'Question',
      kind: 'area',
      placeholder: 'Enter question here',
      rule: text(1, limits.question),
      isReadOnly: areTextsFixed,
    },
    // The form doesn't draw the next two fields. `view` has a list of options for them, in which the right one is
    // tapped. `toText` is for people who are shown what a colleague has saved meanwhile.
    {
      name: 'options',
      label: 'Options',
      toText: texts => (JSON.parse(texts) as string[]).join(' / '),
      check: () => firstInvalidOption().problem,
      focus: () => optionBoxes()[firstInvalidOption().index]?.focus(),
    },
    {
      name: 'correct',
      label: 'Correct',
      toText: number => `Answer: ${number}`,
      check: number => (number ? undefined : 'Please select answer'),
    },
  ]);
  /** The typed options. Empty texts fill the list up to the number of options that the test has. */
  const optionTexts = () => {
    const texts = JSON.parse(form.values.options || '[]') as string[];
    return Array.from({ length: test.options }, (_, index) => texts[index] ?? '');
  };
  const firstInvalidOption = () => findInvalidOption(optionTexts(), limits.option, numberOf);

  return {
    form,
    areTextsFixed,
    /** The values that the form shows for a stored question. */
    valuesOf({ text, option1, option2, option3, option4, option5, answer }: TestQuestion) {
      const options = [option1, option2, option3, option4, option5]
        .slice(0, test.options)
        .map(option => (option === unusedOption ? '' : option));
      return { text, options: JSON.stringify(options), correct: String(answer ?? '') };
    },
    /** The typed texts, by the names that they have in a `TestQuestion` and in calls. */
    typedTexts() {
      const texts = optionTexts().map(text => text.trim());
      return {
        text: form.values.text.trim(),
        option1: texts[0] ?? unusedOption,
        option2: texts[1] ?? unusedOption,
        option3: texts[2] ?? unusedOption,
        option4: texts[3] ?? unusedOption,
        option5: texts[4] ?? unusedOption,
      };
    },
    view: () => html`${form.fields(['text'])}
      <div class="field"><span class="label">Tap on question number to mark correct answer.</span>
      ${optionsToWrite({
        texts: optionTexts(),
        labelOf: numberOf,
        placeholder: 'Enter option here ...',
        correctIndex: Number(form.values.correct) - 1,
        choose: index => form.write('correct', String(numberOf(index))),
        write: areTextsFixed() ? undefined : texts => form.write('options', JSON.stringify(texts)),
      })}${form.notes(['options', 'correct'])}</div>`,
  };
}
