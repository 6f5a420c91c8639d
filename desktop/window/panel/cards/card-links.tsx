/*
 * Draws the links that put profile cards into OBS or LIVE Studio: a pair for one card, and a
 * single link for all cards at once. Both are built on the same query suffix and read the current
 * snapshot through `ctx.snap()` at each render. What hangs on the relay, such as its sizes,
 * failures and refused pictures, is taken from the same snapshot, so links and cautions agree with
 * each other.
 */
import { useMemo } from 'preact/hooks';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import type { LivePageContext } from '../context.ts';
import { LinkRow } from '../parts/link-row.tsx';
import { refusedPictures } from '../parts/relay-standing.ts';
import { LinkPair, lacksRelay, NoWidgetNote, RelayHint } from '../parts/widget-links.tsx';
import { sourceSize } from './card-rules.ts';

const ALL_CARDS = '?view=profile';

/**
 * The id goes into the address unescaped, which suits the ids of `newCard`, made of small letters
 * and digits. For `ab12cd34` the answer is `?view=profile&card=ab12cd34`.
 */
export function cardSuffix(id: string): string {
  return `${ALL_CARDS}&card=${id}`;
}

/** Every card is a source of its own. */
export function CardLinks({ ctx, id }: { ctx: LivePageContext; id: string }) {
  const { extras, relayCards, overlayUrl, publicOverlayUrl, widgetSync } = ctx.snap();
  const local = extras.profileBorder.cards.find((card) => card.id === id);
  const relayed = relayCards.find((card) => card.id === id);
  // Compared with `false` itself, so that a missing `widgetSync` doesn't count as a failure.
  const failure = widgetSync?.ok === false ? widgetSync.message : null;
  // `LinkPair` is given no address, only `ctx` and a suffix. Both addresses must therefore stay
  // among the dependencies, or a changed one wouldn't draw the pair again.
  return useMemo(() => {
    const warning =
      failure === null
        ? undefined
        : tr(
            'Đã chép, nhưng máy chủ widget đang lỗi ({0}): liên kết LIVE Studio chưa hiện thẻ cho tới khi máy chủ chạy lại.',
            [errorText(failure)],
          );
    // The public size follows the card as the relay has it. A card that isn't there yet is
    // measured without its frame, and one found in neither list gets an empty size.
    return (
      <div class="link-rows">
        {!overlayUrl && <NoWidgetNote />}
        <LinkPair
          ctx={ctx}
          label={tr('Liên kết của thẻ này')}
          suffix={cardSuffix(id)}
          size={sourceSize(local)}
          pubSize={sourceSize(relayed ?? (local && { ...local, frame: null }))}
          pubWarning={warning}
        />
      </div>
    );
  }, [local, relayed, failure, overlayUrl, publicOverlayUrl]);
}

/** The one link that shows every card, and what there is to know about links. */
export function SharedLinks({ ctx }: { ctx: LivePageContext }) {
  const snapshot = ctx.snap();
  const { extras, publicOverlayUrl, widgetSync } = snapshot;
  const refused = refusedPictures(snapshot);
  // Null while there is no overlay address, and then the note takes the row's place. With an
  // address but no cards, neither is shown.
  const url = ctx.overlayUrl(ALL_CARDS);
  return (
    <div class="st-card shared-links link-rows">
      {!url && <NoWidgetNote />}
      {url && extras.profileBorder.cards.length > 0 && (
        <LinkRow label={tr('Mọi thẻ đang hiện · OBS trên PC này')} url={url} toast={ctx.toast}>
          <small class="hint">{tr('Tuỳ số thẻ')}</small>
        </LinkRow>
      )}
      <p class="hint">
        {tr(
          'Liên kết riêng của mỗi thẻ nằm ngay trong thẻ đó, phía trên khung xem trước: mỗi thẻ là một nguồn riêng trong OBS hay LIVE Studio, kéo đặt tùy ý. Sửa thẻ thì widget đổi theo, không cần chép lại liên kết. Thẻ đang ẩn hiện trong suốt. Liên kết LIVE Studio hiện khung Drumel và ảnh avatar như liên kết OBS; thẻ có khung ảnh tham khảo (MẪU THỬ) hiện mẫu trống ở LIVE Studio.',
        )}
      </p>
      {publicOverlayUrl && widgetSync?.ok && !widgetSync.pictures && (
        <p class="caution">
          {tr(
            'Máy chủ widget đang chạy bản chưa nhận ảnh khung: LIVE Studio hiện mẫu trống cho mọi thẻ cho tới khi cập nhật máy chủ.',
          )}
        </p>
      )}
      {publicOverlayUrl && refused && <p class="caution">{refused}</p>}
      {lacksRelay(snapshot) && <RelayHint ctx={ctx} />}
    </div>
  );
}
