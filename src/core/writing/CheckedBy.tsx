import type { Checked } from './checkText.ts'

/** Who has checked a text, and why it wasn't the chosen model. */
export const CheckedBy = ({ model, refusal }: Pick<Checked, 'model' | 'refusal'>) => (
  <p className="text-muted-foreground text-xs">
    {model ? `Checked by ${model}.` : 'Checked on this device, as English.'}
    {refusal && ` The AI could not help: ${refusal.message}`}
  </p>
)
