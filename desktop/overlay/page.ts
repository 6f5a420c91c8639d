/*
 * The query picks the view and its options; scale and classes are set before the view starts, and
 * followStates then feeds it each state.
 */
import { startView } from './frame.ts';
import { readOptions } from './options.ts';
import { followStates } from './states.ts';
import { findView } from './views.ts';

const query = new URLSearchParams(location.search);
const options = readOptions(query);
const [name, view] = findView(query.get('view'));
document.documentElement.style.setProperty('--scale', String(options.scale));
document.body.className = `view-${name} layout-${options.layout}`;
followStates(startView(view, options));
