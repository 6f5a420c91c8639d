import { type ComponentChildren, createContext, render } from 'preact';
import { useContext, useLayoutEffect } from 'preact/hooks';
import { tr } from '../../../common/texts/i18n.ts';
import { Button } from './control-views.tsx';
import { showModal } from './dialog.ts';
import { el, joined } from './elements.ts';
import { Icon } from './views.tsx';

/** Draws a `Dialog`, and may use hooks. `close` without an answer is what Escape does. */
export type DialogContent<Answer> = (close: (answer?: Answer) => void) => ComponentChildren;

export interface OpenDialog<Answer> {
  /** Null when it was closed without one. */
  answer: Promise<Answer | null>;
  redraw(): void;
  close(): void;
}

const Frame = createContext<HTMLDialogElement | null>(null);

/** Opens a modal dialog that is drawn from data. It leaves the page when it closes. */
export function openDialog<Answer>(content: DialogContent<Answer>): OpenDialog<Answer> {
  const node = el('dialog');
  const { promise, resolve } = Promise.withResolvers<Answer | null>();
  const close = (answer?: Answer) => {
    resolve(answer ?? null);
    node.close();
    render(null, node);
    node.remove();
  };
  const Content = () => <>{content(close)}</>;
  const redraw = () => {
    if (!node.isConnected) return;
    render(
      <Frame.Provider value={node}>
        <Content />
      </Frame.Provider>,
      node,
    );
  };
  node.addEventListener('close', () => close());
  document.body.append(node);
  redraw();
  showModal(node);
  return { answer: promise, redraw, close: () => close() };
}

/**
 * Head, body and foot of a dialog. With the class `wide` it is 900 px wide. The control with `autofocus` gets the focus.
 * Enter in a field presses the button of the type `submit`. While it is `busy` only the window itself closes it.
 */
export function Dialog({
  title,
  class: className = '',
  busy = false,
  footer,
  children,
}: {
  title: string;
  class?: string;
  busy?: boolean;
  footer?: ComponentChildren;
  children: ComponentChildren;
}) {
  const node = useContext(Frame);
  useLayoutEffect(() => {
    if (!node) return;
    node.className = joined('st-dialog', className);
    node.ariaLabel = title;
    node.closedBy = busy ? 'none' : 'closerequest';
  }, [node, className, title, busy]);
  return (
    <form noValidate onSubmit={(event) => event.preventDefault()}>
      <header class="st-dialog-head">
        <h2>{title}</h2>
        <Button
          class="quiet only-icon st-dialog-close"
          title={tr('Đóng')}
          aria-label={tr('Đóng')}
          disabled={busy}
          onClick={() => node?.close()}
        >
          <Icon name="close" />
        </Button>
      </header>
      <div class="st-dialog-body">{children}</div>
      {footer && <footer class="st-dialog-foot">{footer}</footer>}
    </form>
  );
}
