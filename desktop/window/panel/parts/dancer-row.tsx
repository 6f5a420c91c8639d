import type { ComponentChildren } from 'preact';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { joined } from '../../kit/elements.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { Avatar, Badge, ownColor } from '../../kit/views.tsx';

/** A person in a list (`ol.dancer-rows`): place, picture, name, a line under it, and at the right its children. */
export function DancerRow({
  dancer,
  place,
  picture = '',
  detail,
  share,
  class: className = '',
  children,
}: {
  dancer: Pick<Dancer, 'name'> & Partial<Pick<Dancer, 'id' | 'color' | 'avatar' | 'hidden'>>;
  place?: ComponentChildren;
  /** The size of her picture; `unknown` for one who has left the room. */
  picture?: '' | 'sm' | 'unknown' | 'none';
  detail?: ComponentChildren;
  /** How far a bar of her colour reaches, from 0 to 1. */
  share?: number;
  class?: string;
  children?: ComponentChildren;
}) {
  return (
    <li
      class={joined('dancer-row', dancer.hidden ? 'away' : '', className)}
      style={ownColor(dancer.color)}
      data-dancer={dancer.id}
    >
      {place !== undefined && <span class="place">{place}</span>}
      {picture === 'unknown' ? (
        <Avatar person={null} size="sm" />
      ) : (
        picture !== 'none' && <Avatar person={dancer} size={picture} />
      )}
      <div class="named">
        <PersonName name={dancer.name} />
        {(detail || dancer.hidden) && (
          <small>
            {dancer.hidden && <Badge>{tr('Đang nghỉ')}</Badge>}
            {detail}
          </small>
        )}
      </div>
      {children}
      {share !== undefined && <i class="share" style={{ transform: `scaleX(${Math.max(share, 0).toFixed(3)})` }} />}
    </li>
  );
}
