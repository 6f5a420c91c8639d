export { setLocale } from '../../texts/i18n.ts';
export { localizeStatic } from '../localize-static.ts';
