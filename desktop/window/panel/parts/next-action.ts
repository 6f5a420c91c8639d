/** A button that runs the live. */
export interface Control {
  /** Its `data-action`: one for each thing that can be done. */
  action: string;
  /** What it is done to, where the next step is the same action again. */
  target?: string;
  label: string;
  /** Whose name the label ends with: where it is too long, she loses its beginning. */
  person?: string;
  /** Plain without one. */
  tone?: 'primary' | 'danger';
  disabled?: boolean;
  title?: string;
  run(): unknown;
}

/** The button that the state line offers as the next thing to do. */
export function nextSource(controls: readonly Control[]): Control | undefined {
  return (
    controls.find(({ tone, disabled }) => tone === 'primary' && !disabled) ??
    controls.find(({ tone }) => tone === 'danger') ??
    controls.find(({ disabled }) => !disabled)
  );
}
