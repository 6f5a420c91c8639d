import type { ComponentChildren } from 'preact';
import { joined } from '../../kit/elements.ts';

/** A page of cards that scrolls under its heading. `tools` stand at the heading's right. */
export function PageFrame({
  icon,
  title,
  hint,
  tools,
  class: className = '',
  children,
}: {
  icon: string;
  title: string;
  hint?: string;
  tools?: ComponentChildren;
  class?: string;
  children: ComponentChildren;
}) {
  return (
    <div class={joined('page-frame', className)}>
      <header>
        <h2>
          <span aria-hidden="true">{icon}</span> {title}
        </h2>
        {hint && <p class="hint">{hint}</p>}
        {tools && <div class="page-tools">{tools}</div>}
      </header>
      <div class="page-cards">{children}</div>
    </div>
  );
}
