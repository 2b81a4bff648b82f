export interface Choice {
  value: string;
  text: string;
}

export function choicesOf(texts: readonly (readonly [value: string, text: string])[]): Choice[] {
  return texts.map(([value, text]) => ({ value, text }));
}

/** A choice field: what is chosen is always among the choices, so that saving never changes it. */
export interface ChoiceField {
  chosen: string;
  choices: readonly Choice[];
}

export function choiceField(choices: readonly Choice[], chosen: Choice): ChoiceField {
  const known = choices.some(({ value }) => value === chosen.value);
  return { chosen: chosen.value, choices: known ? choices : [...choices, chosen] };
}
