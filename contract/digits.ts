/** The zeros of the digits that people in India type: Arabic, Urdu, Devanagari and the other Indian scripts. */
const zeros = [...'٠۰०০੦૦୦௦౦೦൦'].map(zero => zero.charCodeAt(0));
/** Writes the digits of all these scripts as "0" to "9": "१२५०" becomes "1250". */
export const latinDigits = (text: string) =>
  text.replace(/\p{Nd}/gu, digit => {
    const code = digit.charCodeAt(0);
    const zero = zeros.find(zero => code >= zero && code < zero + 10);
    return zero ? String(code - zero) : digit;
  });
