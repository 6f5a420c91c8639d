export { h, render } from 'preact';
export * from '../kit/control-views.tsx';
export * from '../kit/controls.ts';
export * from '../kit/copy-text.ts';
export * from '../kit/dialog.ts';
export * from '../kit/draw-list.ts';
export * from '../kit/elements.ts';
export * from '../kit/format.ts';
export * from '../kit/person-name.tsx';
