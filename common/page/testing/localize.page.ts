export { setLocale } from '../../i18n.ts';
export { localizeStatic } from '../localize-static.ts';
