import { useState } from 'preact/hooks';
import { errorText } from '../../../../common/texts/i18n.ts';
import { Icon } from '../../kit/views.tsx';

/** What was lost on this PC, below the page. Nothing may move under the MC's pointer: one that is mended keeps its place. */
export function Faults({ faults }: { faults: readonly string[] }) {
  const [listed] = useState(() => new Set<string>());
  for (const fault of faults) listed.add(fault);
  return (
    <div class="faults" role="status">
      {Array.from(listed, (fault) => (
        <p key={fault} class={faults.includes(fault) ? 'banner' : 'banner mended'}>
          <Icon name="warn" />
          <span>{errorText(fault)}</span>
        </p>
      ))}
    </div>
  );
}
