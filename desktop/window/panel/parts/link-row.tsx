/*
 * Shows a link in a read-only field, selected whole when it gets the focus, with a button that
 * copies it. `copyText` gets the toast as well, and its answer decides whether the row's own
 * warning follows.
 */
import type { ComponentChildren } from 'preact';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input } from '../../kit/control-views.tsx';
import { copyText } from '../../kit/copy-text.ts';
import type { Toast } from '../../kit/notices.ts';

/** A link to copy; its children stand after the button. */
export function LinkRow({
  label,
  url,
  toast,
  primary = false,
  warning,
  children,
}: {
  label: string;
  url: string;
  toast: Toast;
  primary?: boolean;
  /** Told after a copy, translated. */
  warning?: string | undefined;
  children?: ComponentChildren;
}) {
  const copy = async () => {
    // The warning waits for the copy and is left out when that did not succeed.
    if ((await copyText(url, toast)) && warning) toast(warning, true);
  };
  return (
    <div class="link-row">
      <Field label={label}>
        <Input readOnly value={url} onFocus={({ currentTarget }) => currentTarget.select()} />
      </Field>
      <Button class={primary ? 'primary' : ''} action="copy-link" onClick={copy}>
        {tr('Sao chép')}
      </Button>
      {children}
    </div>
  );
}
