/*
 * Builds the tournament page around one SetupEditor, which lives as long as the page and so keeps
 * the drafts across redraws. With `both` a console is made as well and the tabs decide which of
 * the two is drawn; otherwise a button leads to the operations page. The preset strip and that
 * button both flush the editor first, so no edit is left behind when the page moves on.
 */
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Tabs } from '../../kit/control-views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { PageFrame } from '../parts/page-frame.tsx';
import { PresetStrip } from '../parts/presets.tsx';
import { storedChoice } from '../stored-choices.ts';
import { createGiaiConsole } from './console.tsx';
import { SetupEditor } from './setup-editor.ts';
import { SetupScreen } from './setup-screen.tsx';

const lastTab = storedChoice('giai-tab', ['setup', 'run'], 'setup');

/** The tournament's settings; as `both`, with its console under a second tab in place of the way to the operations page. */
export function createGiaiPage(ctx: LivePageContext, { part = 'both' }: { part?: 'setup' | 'both' } = {}): LivePage {
  const editor = new SetupEditor(ctx);
  const desk = part === 'both' ? createGiaiConsole(ctx) : null;
  let tab = lastTab.get();

  // The variable is set before the redraw because render reads it and not the stored choice.
  const chooseTab = (chosen: typeof tab) => {
    tab = chosen;
    lastTab.set(chosen);
    ctx.redraw();
  };
  // A running tournament needs no look at the presets. Otherwise one of mode `giai` must exist, or
  // the MC gets a notice and stays here.
  const openDesk = async () => {
    if (!editor.isRunning && !ctx.snap().presets.list.some(({ mode }) => mode === 'giai')) {
      return ctx.toast('Phòng chưa có phần chơi Giải đấu: bấm + Thêm phần chơi ở dòng Phần chơi trước.', true);
    }
    // The desk would start with the list as it was.
    const roomId = ctx.getRoomId();
    // A refused save keeps her on the page with her edits. The room id was read before the wait,
    // so the question is about the room in which she clicked.
    if (!(await editor.flush()) || !ctx.isOpen(roomId)) return;
    ctx.setMode('giai');
    ctx.show('operations');
  };

  return {
    reset: () => desk?.reset?.(),
    render(snapshot) {
      const tools = desk ? (
        <Tabs
          options={[
            ['setup', tr('Dựng giải')],
            ['run', tr('Điều khiển')],
          ]}
          value={tab}
          onChange={chooseTab}
        />
      ) : (
        <Button action="giai-open-desk" title={tr('Chạy giải ở trang Vận hành, chip Giải đấu')} onClick={openDesk}>
          {tr('Bàn MC ở Vận hành →')}
        </Button>
      );
      return (
        <PageFrame class="giai-page" icon="🏆" title={tr('Giải đấu')} tools={tools}>
          <PresetStrip
            ctx={ctx}
            mode="giai"
            before={() => editor.flush()}
            locked={editor.isRunning}
            lockText={tr('🔒 Giải đang chạy: đổi phần chơi Giải đấu được khi đã đóng giải')}
          />
          {desk && tab === 'run' ? desk.draw(snapshot).view : <SetupScreen editor={editor} />}
        </PageFrame>
      );
    },
  };
}
