/*
 * Turns the state of a tournament into one box, whose content depends on the scene. `draw` settles
 * the scene, has it set up anew when it changes, and hands it the stage's data together with the
 * title and the way to label people. A scene answers with its elements, or with an empty list, and
 * then the plate with the title stands in. Between drawings each scene keeps its own parts in a
 * closure, so an update changes existing elements.
 */
import {
  type GiaiPerson,
  type GiaiStageView,
  hasPlaces,
  rowsAboveCut,
  type WidgetGiaiView,
} from '../../../../common/live/giai.ts';
import { el, firstLetters, setColor, setFigure, setText } from '../../elements.ts';
import { fitted } from '../../fitting.ts';
import type { Options } from '../../options.ts';
import { elementsOf, Parts, setChildren, whenChanged } from '../../parts.ts';
import { createSourceFit } from '../../source-fit.ts';
import type { ViewKind } from '../../view.ts';
import { Face } from '../faces.ts';
import { testBadge } from '../round-header.ts';
import { Announcement } from './announcement.ts';
import { Chase } from './chase-box.ts';
import { rowCount, turnBoard } from './turn-board.ts';
import { TurnCard } from './turn-card.ts';

type Scene = NonNullable<Options['scene']>;

interface Tournament extends WidgetGiaiView {
  stage: GiaiStageView;
  simulated: boolean;
  /** The link's, else the stage's. */
  title: string;
  /** What a contestant is called on a board. */
  labelOf(person: GiaiPerson): string;
}

/** Draws a scene; nothing where it has nothing to tell. */
type DrawScene = (tournament: Tournament) => HTMLElement[];

/** The tournament, in the scene that the MC picks or the link fixes. */
export const giai: ViewKind = {
  create(options) {
    const linkTitle = firstLetters(options.title, 40);
    // A contestant without a code goes by the name, even where the link asks for codes.
    const labelOf = ({ code, name }: GiaiPerson) => (options.label === 'code' && code) || name;
    const box = el('div');
    const drawPlate = whenChanged(titlePlate);
    // Holds during the first `draw` alone. If that one is "off", a scene that comes later is told
    // that it isn't in the first drawing.
    let isFirstDrawing = true;
    // A scene that comes back begins anew: what happened meanwhile is no gain.
    const enter = whenChanged((scene: Scene | 'off'): DrawScene => {
      box.className = `gd is-${scene}`;
      return scene === 'off' ? () => [] : SCENES[scene](options, isFirstDrawing);
    });

    return {
      draw({ giai, simulated: isTest }) {
        // "off" in the room's state wins over a scene that the link fixes; otherwise the link's
        // goes before the room's.
        const scene = !giai?.stage || giai.scene === 'off' ? 'off' : (options.scene ?? giai.scene);
        // Called before the return below, so that "off" counts as a scene too. Without this, the
        // same scene after a pause would go on with its old parts.
        const drawScene = enter(scene);
        isFirstDrawing = false;
        if (!giai?.stage || scene === 'off') return [];

        const { stage, name } = giai;
        const simulated = Boolean(isTest);
        const title = linkTitle || firstLetters(stage.title, 40);
        // Stages of another kind have no turns to draw, so they get the plate.
        const shown = stage.kind === 'tung' ? drawScene({ ...giai, stage, simulated, title, labelOf }) : [];
        // The link's title replaces the stage's on the plate in the rank scene alone. The stage's
        // own isn't cut to 40 letters here, unlike the one for the scenes.
        const plate = { simulated, name, title: (options.scene === 'rank' && linkTitle) || stage.title };
        setChildren(box, shown.length > 0 ? shown : [drawPlate(plate)]);
        return [box];
      },
      fit: createSourceFit(options),
    };
  },
};

/**
 * The outer function runs when its scene is entered and makes the lasting elements; the one that
 * it returns runs at each drawing.
 */
const SCENES: Record<Scene, (options: Options, isInFirstDrawing: boolean) => DrawScene> = {
  card: cardScene,
  chase: chaseScene,
  rank: rankScene,
  announce: announceScene,
};

function titlePlate({ simulated, name, title }: { simulated: boolean; name: string; title: string }): HTMLElement {
  const words = el('span', 'plate-title');
  setFigure(words, title);
  const kicker = el('span', 'kicker', name.toUpperCase() || 'GIẢI ĐẤU');
  return el('div', 'plate', ...(simulated ? [testBadge()] : []), kicker, words);
}

function codeAndTeam({ code, team }: GiaiPerson): string {
  return [code, team].filter(Boolean).join(' · ');
}

function cardScene(): DrawScene {
  const cards = new Parts(() => new TurnCard('gd-card'));
  const face = new Face();
  const who = fitted(el('span', 'next-name'));
  const nextUp = el('div', 'next', el('b', '', 'TIẾP THEO'), face.element, who);
  return ({ stage, phase, turn, next, simulated, title }) => {
    const isLive = phase === 'turn';
    // The larger of the two numbers stands after the slash, so a sixth turn where five were
    // counted reads 6/6, not 6/5.
    const card = turn && {
      turn,
      isLive,
      performer: turn.contestant,
      simulated,
      title,
      sequel: `LƯỢT ${turn.number}/${Math.max(turn.of, turn.number)}`,
      detail: codeAndTeam(turn.contestant),
    };
    // The key names the stage and the turn, because numbers can recur in another stage. A new key
    // asks for a new `TurnCard`, whose growth and success thus start afresh.
    const shown = elementsOf(cards.show(card ? [[`${stage.id}:${card.turn.number}`, card]] : []));
    // Who hasn't performed when the stage ends is no longer waited for.
    if (!next || (phase !== 'ready' && phase !== 'between')) return shown;
    setColor(nextUp, next.color);
    face.show(next);
    setText(who, [next.name, codeAndTeam(next)].filter(Boolean).join(' · '));
    return [...shown, nextUp];
  };
}

function chaseScene(): DrawScene {
  const boxes = new Parts(() => new Chase());
  return ({ stage, phase, turn, simulated, labelOf }) => {
    if (!turn) return elementsOf(boxes.show([]));
    // A copy with the label as its name, so the view's own contestant stays unchanged.
    const performer = { ...turn.contestant, name: labelOf(turn.contestant) };
    return elementsOf(
      boxes.show([[`${stage.id}:${turn.number}`, { turn, isLive: phase === 'turn', performer, simulated }]]),
    );
  };
}

/**
 * Shows the first rows of the ranking, and below them whoever is marked `now` though further down.
 * With 20 rows, the one at index 24 is dropped unless it is marked, and then it is pinned.
 */
function rankScene(options: Options): DrawScene {
  const board = turnBoard(options, 'gd-rank');
  const line = el('div', 'cut-line');
  return (tournament) => {
    const { ranking, rows, showScores, going, simulated, title, labelOf } = tournament;
    const count = rowCount(rows, 20);
    const isOpen = !hasPlaces(tournament);
    // There is no cut to show while places are open, or when everyone in the ranking goes on.
    const hasCut = tournament.cutLine && !isOpen && going < ranking.length;
    const above = rowsAboveCut(tournament);
    const entries = ranking
      .map((row, index) => ({
        ...row,
        name: labelOf(row),
        score: showScores ? row.score : null,
        isPinned: index >= count,
        isUncrowned: isOpen,
        goesOn: hasCut && above === 0 && row.going,
      }))
      .filter(({ isPinned, now }) => !isPinned || now);
    // The cut is a line if it falls within the rows shown. Where no rows stand above it (`above`
    // is 0), those that go on are marked one by one instead.
    const hasLine = hasCut && above > 0 && above <= count;
    setText(line, `VẠCH ĐI TIẾP · ${above}`);
    board.showHead(title, simulated);
    board.showRows(entries, hasLine ? { element: line, after: above } : undefined);
    return [board.element];
  };
}

function announceScene(_options: Options, isInFirstDrawing: boolean): DrawScene {
  const announcement = new Announcement(isInFirstDrawing);
  return ({ phase, stage, stages, advanced, simulated, title, labelOf }) => {
    // Stage index 2 of 3 is final, as 2 + 1 reaches 3; `stages[3]` is then undefined, and no next
    // stage is named. `advanced` stays null until it is known, which differs from an empty list.
    announcement.show({
      simulated,
      title,
      isFinal: phase === 'done' || stage.index + 1 >= stage.count,
      isOver: phase === 'review' || advanced !== null,
      advanced: advanced?.map((person) => ({ ...person, name: labelOf(person) })) ?? null,
      nextStage: stages[stage.index + 1]?.name,
    });
    return [announcement.element];
  };
}
