/** The blanks where a long name may lose its beginning. Signs stay with the word before them: "…🌸" names nobody. */
export const BETWEEN_WORDS = /\s+(?=\S*[\p{L}\p{N}])/gu;
