import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import type { Dancer } from '../../../common/room/room.ts';
import { hexColor, padTextColor } from '../model/pad-colors.ts';
import { type Addresses, type BadgeTone, flatAddresses, giftSign, initial, joined } from './elements.ts';

// The kit's elements for pages that are drawn from data.

/** One of the page's icons, by the name of its symbol ("play" for `#i-play`). */
export function Icon({ name, solid = false }: { name: string; solid?: boolean }) {
  return (
    <svg class={solid ? 'icon solid' : 'icon'} aria-hidden="true">
      <use href={`#i-${name}`} />
    </svg>
  );
}

/** A titled box. `actions` stand at the right of its head. */
export function Card({
  title,
  actions,
  class: className = '',
  children,
}: {
  title: ComponentChildren;
  actions?: ComponentChildren;
  class?: string;
  children?: ComponentChildren;
}) {
  return (
    <section class={joined('st-card', className)}>
      <div class="st-card-head">
        <h2>{title}</h2>
        {actions && <div class="st-card-actions">{actions}</div>}
      </div>
      <div class="st-card-body">{children}</div>
    </section>
  );
}

export function Badge({ tone = '', children }: { tone?: BadgeTone; children: ComponentChildren }) {
  return <span class={joined('st-badge', tone)}>{children}</span>;
}

/** What a list shows while it has nothing: say what to do next. */
export function Empty({ icon = '▦', children }: { icon?: ComponentChildren; children: ComponentChildren }) {
  return (
    <div class="st-empty">
      <span class="st-empty-icon">{icon}</span>
      <p>{children}</p>
    </div>
  );
}

/** The style that gives an element a colour that a user chose, and the ink that reads on it. */
export function ownColor(color: string | undefined): Record<string, string> {
  return { '--own': hexColor(color), '--own-ink': padTextColor(color) };
}

/** A person's round picture, or her initial on her colour where she has none that loads. */
export function Avatar({
  person,
  size = '',
}: {
  person: Partial<Pick<Dancer, 'name' | 'color' | 'avatar'>> | null;
  size?: '' | 'sm' | 'lg';
}) {
  const [failed, setFailed] = useState('');
  const picture = person?.avatar !== failed && person?.avatar;
  return (
    <span class={joined('st-avatar', size)} style={ownColor(person?.color)}>
      {picture ? <img alt="" src={picture} onError={() => setFailed(picture)} /> : initial(person?.name ?? '') || '?'}
    </span>
  );
}

/** So long a picture that didn't load isn't asked for again: each new element would first show it broken. */
const RETRY_MS = 5 * 60_000;
const failedAt = new Map<string, number>();

function hasFailed(address: string): boolean {
  return performance.now() - (failedAt.get(address) ?? Number.NEGATIVE_INFINITY) < RETRY_MS;
}

/** A gift's picture from the first address that works, at last a badge with the start of its name. */
export function GiftIcon({
  src,
  name,
  class: className = '',
  title,
}: {
  src: Addresses;
  name?: string | null;
  class?: string;
  title?: string;
}) {
  const addresses = flatAddresses(src);
  const [failed, setFailed] = useState<readonly string[]>(() => addresses.filter(hasFailed));
  const address = addresses.find((candidate) => !failed.includes(candidate));
  if (address === undefined) {
    return (
      <span class={joined('st-gift-icon fallback', className)} title={title}>
        {giftSign(name ?? '')}
      </span>
    );
  }
  // A new element for the next address: the old one would show its broken picture until that has come.
  return (
    <img
      key={address}
      class={joined('st-gift-icon', className)}
      alt=""
      title={title}
      loading="lazy"
      referrerpolicy="no-referrer"
      src={address}
      onError={() => {
        failedAt.set(address, performance.now());
        setFailed([...failed, address]);
      }}
    />
  );
}
