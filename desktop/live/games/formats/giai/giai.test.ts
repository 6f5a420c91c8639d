/*
 * Plays whole tournaments in a test room with a hand-driven clock and checks the boards, queues,
 * logs and refusals that come out. Each test opens its own room through `openGiai`, whose helpers
 * run a turn or finish a stage in the order that the phases demand. The tests then change
 * settings, paste lists or undo turns midway, so most assertions depend on the steps before them.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { openGameRoom, ROOM } from '../../../testing/game-room.ts';

/**
 * The three contestants get the ids c1 to c3 and the entry points 0, 10 and 20, which the expected
 * boards below build on.
 */
function openGiai(t: TestContext, stages: object[]) {
  const contestants = ['A', 'B', 'C'].map((name, index) => ({ name, code: name, seed: 10 * index }));
  const room = openGameRoom(t, { giai: { contestants, stages } });
  const { giai, giaiSetups } = room.formats();
  const view = () => room.view().giai ?? assert.fail('no tournament');
  const turn = (id: string | null, points: number) => {
    room.timers.pass(10);
    giai.giaiTurnStart(ROOM, id);
    room.gift('an', points);
    giai.giaiTurnEnd(ROOM);
  };
  // An unscored act is published straight away, while a scored stage must be reviewed first. Null
  // leaves the choice to the stage's rule.
  const finishStage = (going: string[] | null = null) => {
    if (view().stage?.kind === 'tung') giai.giaiReview(ROOM);
    giai.giaiPublish(ROOM, going);
    giai.giaiNext(ROOM);
  };
  // A plus marks those who would go on or, once published, do go on.
  const board = () => view().ranking.map(({ name, score, going }) => `${name} ${score}${going ? '+' : ''}`);
  const queue = () => view().queue.map(({ name }) => name);
  return { room, giai, giaiSetups, view, turn, finishStage, board, queue };
}

test('points and people are carried along the chain, past the acts without scores', (t) => {
  const { room, giai, view, turn, finishStage, board, queue } = openGiai(t, [
    { name: 'Mở màn', kind: 'nghi' },
    { name: 'Một', start: 'part', order: 'high-first', n: 2 },
    { name: 'Nghỉ', kind: 'nghi' },
    { id: 'constructor', name: 'Hai', start: 'carry', order: 'low-first', n: 1 },
  ]);
  giai.giaiStart(ROOM);
  assert.deepEqual([view().stage?.title, queue(), board(), view().going], ['MỞ MÀN', [], [], 0]);
  assert.throws(() => giai.giaiTurnStart(ROOM, null), /không có lượt thi/);
  finishStage();
  assert.deepEqual(queue(), ['C', 'B', 'A']);
  // The queue is C, B, A, so C gets 1, B 6 and A 1200. Half the entry points count here: C has 10
  // + 1 and B has 5 + 6, a tie at 11 right across the cut after two.
  for (const points of [1, 6, 1200]) turn(null, points);
  assert.throws(() => giai.giaiTurnStart(ROOM, null), /Mọi thí sinh của chặng đã thi/);
  assert.deepEqual(
    [board(), view().ties],
    [
      ['A 1200+', 'C 11+', 'B 11'],
      ['c3', 'c2'],
    ],
  );
  assert.throws(() => giai.giaiPublish(ROOM, null), /Bấm Kết thúc chặng/);
  giai.giaiReview(ROOM);
  assert.throws(() => giai.giaiPublish(ROOM, ['c1', 'c1']), /Danh sách đi tiếp không hợp lệ/);
  // The ids are given as c2, c1 but come back as c1, c2, because a scored stage publishes in the
  // order of its ranking. B now stands above C, though their scores are equal.
  giai.giaiPublish(ROOM, ['c2', 'c1']);
  assert.deepEqual([board(), view().ties, view().scene], [['A 1200+', 'B 11+', 'C 11'], [], 'announce']);
  assert.deepEqual(
    view().advanced?.map(({ id }) => id),
    ['c1', 'c2'],
  );
  const late = { msgId: 'muộn', userId: 'an', giftId: 'hoa', diamondCount: 5 };
  // The gift is dated before the stage was left but booked two stages later. It must still count
  // in A's turn and, through the carried points, lift her from 1200 to 1205.
  const duringItsLastTurn = { receivedAt: room.timers.now() - 1 };
  giai.giaiNext(ROOM);
  // Naming just c2 in the unscored act sends nobody home: A is still in the next stage's queue.
  finishStage(['c2']);
  assert.deepEqual([queue(), board(), view().advanced], [['B', 'A'], ['A 1200+', 'B 11'], null]);
  room.live.ledger.booking.ingest(room.view().session.id, late, duringItsLastTurn);
  assert.deepEqual(board(), ['A 1205+', 'B 11']);
  assert.throws(() => giai.giaiTurnStart(ROOM, 'c3'), /không thi ở chặng này/);
  finishStage();
  assert.throws(() => giai.giaiStart(ROOM), /Giải đang chạy/);
  assert.deepEqual(
    view()
      .log.slice(7, 11)
      .map(({ text }) => text),
    [
      'Lượt bắt đầu · A',
      'Lượt kết thúc · A · 1.200 điểm',
      'Kết thúc chặng Một · xem người đi tiếp',
      'Công bố Một: 2 người đi tiếp',
    ],
  );
  assert.equal('log' in (room.live.widgets.overlayState(ROOM).giai ?? view()), false);
  // The state still points at the fourth stage, and the chain now has one. The view survives
  // without a stage, while actions that need one are refused; closing still works.
  room.set({ giai: { stages: [{ name: 'Khác' }] } });
  assert.deepEqual([view().phase, view().stage, board(), view().stages[0]?.done], ['done', null, [], false]);
  assert.throws(() => giai.giaiScene(ROOM, 'off'), /Chặng không còn trong giải/);
  giai.giaiClose(ROOM);
  assert.equal(room.view().giai, null);
});

test('the MC arranges the queue, gives points and undoes turns', (t) => {
  const { room, giai, view, turn, board, queue } = openGiai(t, [
    { name: 'Một', advance: 'all', targetOn: true, target: 10, onReach: 'stop' },
  ]);
  const lastLine = () => view().log.at(-1)?.text;
  assert.throws(() => giai.giaiUndo(ROOM), /Chưa bắt đầu giải/);
  giai.giaiStart(ROOM);
  assert.throws(() => giai.giaiUndo(ROOM), /chưa có lượt nào để hoàn tác/);
  turn(null, 4);
  giai.giaiScene(ROOM, 'off');
  giai.giaiTurnStart(ROOM, null);
  assert.throws(() => giai.giaiReview(ROOM), /Đang có lượt thi/);
  // B is on stage meanwhile. Skipping A turns A, B, C into B, C, A, and putting C first then gives
  // C, B, A.
  giai.giaiSkip(ROOM, 'c1');
  giai.giaiReorder(ROOM, ['c3']);
  assert.throws(() => giai.giaiReorder(ROOM, ['c9']), /Thứ tự không hợp lệ/);
  assert.deepEqual([queue(), view().next, view().scene], [['C', 'B', 'A'], null, 'off']);
  assert.throws(() => giai.giaiAdjust(ROOM, 'c3', 1), /chưa có lượt nào ở chặng này/);
  assert.throws(() => giai.giaiAdjust(ROOM, 'c1', 0.5), /Nhập số điểm/);
  // A's ended turn goes from 4 to -1996 while B's turn runs on, so the phase stays as it was.
  giai.giaiAdjust(ROOM, 'c1', -2000, ' phạt ');
  assert.deepEqual([lastLine(), view().phase], ['MC -2.000 cho A · phạt', 'turn']);
  room.gift('an', 8);
  // 8 from the gift and 2 from the MC reach the target of 10, which shows that an adjustment can
  // end a turn just as a gift does.
  giai.giaiAdjust(ROOM, 'c2', 2);
  assert.deepEqual([view().phase, view().turn?.result, board()], ['between', 'dat', ['B 10', 'C 0', 'A -1996']]);

  room.timers.pass(10);
  giai.giaiTurnStart(ROOM, 'c2');
  assert.deepEqual([lastLine(), view().turn?.number, view().turn?.chase.startPlace], ['Thi lại · B', 3, 1]);
  // The first undo ends and voids the running retake, so B's earlier 10 counts again. The second
  // voids that turn too and brings B back to 0 and to the head of those still to perform.
  giai.giaiUndo(ROOM);
  assert.deepEqual([view().turn, view().phase, board()[0]], [null, 'between', 'B 10']);
  giai.giaiUndo(ROOM);
  giai.giaiSkip(ROOM, 'c3');
  assert.deepEqual([view().next?.name, board()], ['B', ['B 0', 'C 0', 'A -1996']]);
  giai.giaiTurnStart(ROOM, null);
  giai.giaiClose(ROOM);
  assert.notEqual(room.view().round?.endedAt, null);
});

test('who leaves is called up no more, and who comes late comes last, without the turns of those before her', (t) => {
  const { room, giai, giaiSetups, view, turn, board, queue } = openGiai(t, [{ name: 'Một', advance: 'all' }]);
  const ids = ({ contestants }: { contestants: { id: string }[] }) => contestants.map(({ id }) => id);
  giai.giaiStart(ROOM);
  giai.giaiSkip(ROOM, 'c2');
  giai.giaiTurnStart(ROOM, null);
  // A, who is on stage, and B leave the list, and D is put before C. A's turn must still end under
  // her name, and D joins the queue behind C despite her place in the list.
  const others = room.view().config.giai.contestants.slice(2);
  assert.deepEqual(ids(room.set({ giai: { contestants: [{ name: 'D' }, ...others] } }).giai), ['c4', 'c3']);
  giai.giaiTurnEnd(ROOM);
  assert.deepEqual([view().turn?.contestant.name, view().log.at(-1)?.text], ['A', 'Lượt kết thúc · A · 0 điểm']);
  assert.deepEqual([board(), queue(), view().next?.name], [['D 0', 'C 0'], ['C', 'D'], 'C']);
  assert.throws(() => giai.giaiTurnStart(ROOM, 'c2'), /không thi ở chặng này/);
  giai.giaiReorder(ROOM, ['c4']);
  turn(null, 1);
  assert.deepEqual(
    [board(), queue()],
    [
      ['D 1', 'C 0'],
      ['D', 'C'],
    ],
  );
  giai.giaiReview(ROOM);
  giai.giaiPublish(ROOM, ['c3']);
  // c1 had a turn and c3 and c4 are queued, so their ids stay taken. B never performed, which
  // frees c2, and the next new id is c5. Once the tournament is closed, numbering can begin at c1
  // again.
  assert.deepEqual(ids(giaiSetups.giaiPaste(ROOM, 'E\nF', true)), ['c2', 'c5']);
  assert.deepEqual(view().advanced, []);
  giai.giaiClose(ROOM);
  assert.deepEqual(ids(giaiSetups.giaiPaste(ROOM, 'G\nH', true)), ['c1', 'c2']);
});

test('a list pasted again keeps everybody who is still in it, though her code may have passed to another', (t) => {
  const { room, giai, giaiSetups, turn, board } = openGiai(t, [{ name: 'Một', start: 'carry', advance: 'all' }]);
  const list = 'A,1,,100\nB,2,,200\nC,3,,0\nD,4\nD,5';
  const ids = (text: string, replace?: boolean) =>
    giaiSetups
      .giaiPaste(ROOM, text, replace)
      .contestants.map(({ id, name, code }) => `${id} ${name}${code}`)
      .join();
  assert.equal(ids(list, true), 'c1 A1,c2 B2,c3 C3,c4 D4,c5 D5');
  room.set({ giai: { contestants: room.view().config.giai.contestants.map((one) => ({ ...one, dancerId: one.id })) } });
  assert.deepEqual(giaiSetups.giaiInvolved(ROOM, ''), []);
  giai.giaiStart(ROOM);
  for (const points of [1, 2, 3, 4, 5]) turn(null, points);

  assert.throws(() => ids('A,1\nC,2\nD,3'), /Mã thí sinh bị trùng/);
  // In the first list C takes over B's code 2 but remains c3, and the two named D are told apart
  // by code 4, leaving c5 for the other. In the second, Ánh is c1 by her code, while E is new
  // although code 2 was in use, since C is recognised by name.
  const cases: [text: string, leaving: string, now: string, board: string][] = [
    ['A,1\nC,2\nD,3\nD,4', 'c2', 'c1 A1,c3 C2,c5 D3,c4 D4', 'A 101,D 5,D 4,C 3'],
    ['D,3\nÁnh,1\nC\nE,2,,7', 'c4', 'c5 D3,c1 Ánh1,c3 C,c6 E2', 'Ánh 101,E 7,D 5,C 3'],
  ];
  for (const [text, leaving, now, points] of cases) {
    assert.equal(giaiSetups.giaiInvolved(ROOM, text).join(), leaving);
    assert.equal(ids(text, true), now);
    assert.equal(board().join(), points);
  }
});

test('a new stage never inherits the turns or the result of one that was removed', (t) => {
  const { room, giai, turn, board } = openGiai(t, [{ name: 'Một' }]);
  // The new stage has no id of its own in the settings and gets a fresh one, s2 and later s3.
  // Turns and results are found by stage id, so A's 7 points and the published list stay behind.
  const replaceStage = () => room.set({ giai: { stages: [{ name: 'Mới' }] } }).giai.stages[0]?.id;
  giai.giaiStart(ROOM);
  turn('c1', 7);
  assert.deepEqual([replaceStage(), board()], ['s2', ['A 0+', 'B 0+', 'C 0+']]);
  giai.giaiReview(ROOM);
  giai.giaiPublish(ROOM, null);
  assert.deepEqual([replaceStage(), room.view().giai?.advanced], ['s3', null]);
});

test('a paste brings known codes up to date, and templates carry the stages between rooms', (t) => {
  const { room, giai, giaiSetups: setups } = openGiai(t, [{ name: 'Một', n: 7 }]);
  room.set({ giai: { contestants: [{ id: 'c5', name: 'A', code: '1', team: 'Đỏ', dancerId: 'an' }] } });
  // Code 1 renames A and sets her entry points but keeps the team and dancer that the row leaves
  // out. Two rows share code 2, and the later one wins.
  const { contestants } = setups.giaiPaste(ROOM, 'Ánh,1,,5\nBé,2\nBích,2,Xanh');
  assert.deepEqual(
    contestants.map(({ id, name, team, dancerId, seed }) => [id, name, team, dancerId, seed].join()),
    ['c5,Ánh,Đỏ,an,5', 'c1,Bích,Xanh,,0'],
  );
  assert.throws(() => setups.giaiPaste(ROOM, '\n'), /Không đọc được thí sinh nào/);

  for (let number = 1; number <= 30; number++) setups.giaiSaveTemplate(ROOM, `Mẫu ${number}`);
  assert.throws(() => setups.giaiSaveTemplate(ROOM, 'Nữa'), /Tối đa 30 mẫu/);
  // Saving under a name in use, spaces trimmed, replaces that template and puts it last, so the
  // limit of 30 doesn't stand in the way.
  assert.equal(setups.giaiSaveTemplate(ROOM, ' Mẫu 9 ').at(-1)?.id, 'mau-9');
  assert.throws(() => setups.giaiDeleteTemplate('mau-mot-vong'), /không xóa được/);
  // 29 saved here remain, beside two that were there from the start.
  assert.equal(setups.giaiDeleteTemplate('mau-1').length, 31);
  const used = setups.giaiUseTemplate(ROOM, 'mau-thi-cong-hoi');
  assert.deepEqual(
    [used.stages[3]?.title, used.stages[3]?.n, used.contestants],
    ['VÒNG 3 · TÀI NĂNG', 12, contestants],
  );
  giai.giaiStart(ROOM);
  assert.throws(() => setups.giaiUseTemplate(ROOM, 'mau-9'), /Đóng giải trước khi đổi chuỗi chặng/);
  assert.equal(room.restart().formats.giaiSetups.giaiUseTemplate('khac', 'mau-9').stages[0]?.n, 7);
});
