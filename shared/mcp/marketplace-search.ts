import type { McpMarketplaceEntry } from './servers.ts';

/**
 * Finds servers for requests of a few words, in English or Korean: "노션에서 문서 찾아줘". A service that is named comes
 * before one that could do it, too.
 */

export const MCP_MARKETPLACE_SEARCH_TOOL_NAME = 'searchMcpMarketplace';

/** A service as models hear of it, and as the chat's cards offer it. */
export interface McpSearchResult {
  /** Of the marketplace's entry, or of a server that is installed and not in the marketplace. */
  id: string;
  name: string;
  description: string | null;
  author: string | null;
  serverType: string;
  /** Of remote ones: "oauth" for a sign-in. */
  authMode?: string;
  /** Its tools can be used now. */
  installed: boolean;
}

const KOREAN_NAMES: Readonly<Record<string, readonly string[]>> = {
  notion: ['노션'],
  github: ['깃허브', '깃헙'],
  linear: ['리니어'],
  figma: ['피그마'],
  'google-workspace': ['구글', '지메일', '구글 캘린더', '구글 드라이브'],
  'cloudflare-docs': ['클라우드플레어'],
  context7: ['컨텍스트7'],
  sentry: ['센트리'],
  asana: ['아사나'],
  atlassian: ['아틀라시안'],
  canva: ['캔바'],
  deepwiki: ['딥위키'],
  'hugging-face': ['허깅페이스', '허깅 페이스'],
  paypal: ['페이팔'],
};

/** What a service is for; the most likely first. */
const CAPABILITIES: Readonly<Record<string, readonly string[]>> = {
  notion: ['문서 검색', '문서 관리', '지식 베이스', '위키', '데이터베이스'],
  github: ['코드 저장소', '이슈 관리', '풀 리퀘스트', '코드 리뷰'],
  linear: ['이슈 관리', '프로젝트 관리', '스프린트', '사이클'],
  figma: ['디자인 검토', '디자인 파일', '컴포넌트', 'UI UX'],
  'google-workspace': ['이메일', '메일', '캘린더', '일정', '구글 문서', '드라이브', '스프레드시트'],
  'cloudflare-docs': ['클라우드플레어 문서', '개발 문서 검색'],
  context7: ['라이브러리 문서', '프레임워크 문서', '코드 예제', '개발 문서 검색'],
  sentry: ['오류 추적', '에러 추적', '장애 분석', '프로덕션 오류'],
  asana: ['업무 관리', '태스크 관리', '프로젝트 관리', '목표 관리'],
  atlassian: ['지라', '컨플루언스', '이슈 관리', '문서 관리', '프로젝트 관리'],
  canva: ['디자인 제작', '디자인 편집', '프레젠테이션', '소셜 이미지'],
  deepwiki: ['깃허브 저장소 질문', '코드베이스 질문', '공개 저장소 분석'],
  'hugging-face': ['AI 모델', '머신러닝 모델', '데이터셋', '논문', '스페이스'],
  paypal: ['결제', '송장', '인보이스', '주문', '페이팔'],
};

const PADDING_WORDS = new Set(
  'an and app apps connect for from in integration integrations into mcp my of on or server service services the to tool tools with'.split(
    ' ',
  ),
);

/** What may follow a name inside one word. */
const PARTICLE = /^(에서|에게|으로|에|의|을|를|이|가|은|는|와|과|로|도|만|이랑|랑)$/;

/** Those that fit, the best first; all of them for an empty query. */
export function searchMcpMarketplaceEntries<Entry extends McpMarketplaceEntry>(
  entries: readonly Entry[],
  query: string,
): Entry[] {
  const wanted = query.trim().toLowerCase();
  if (wanted === '') return [...entries];
  const tokens = wanted.split(/\s+/).filter((token) => token.length > 1 && !PADDING_WORDS.has(token));
  const matches = entries.map((entry) => ({ entry, ...matchEntry(entry, wanted, tokens) }));
  // Somebody has begun to type: one letter says little, but the list mustn't be empty until the second.
  const found =
    wanted.length === 1 ? matches.filter(({ hasAll }) => hasAll) : bestMatches(matches, tokens.length);
  return found
    .toSorted((one, other) => other.words - one.words || other.score - one.score)
    .map(({ entry }) => entry);
}

interface Match {
  /** The text of the query stands in it as it is. */
  hasAll: boolean;
  isNamedWhole: boolean;
  /** How many tokens stand in its names. */
  nameWords: number;
  /** How many tokens stand anywhere. */
  words: number;
  score: number;
}

function bestMatches<One extends Match>(matches: readonly One[], tokenCount: number): One[] {
  const named = matches.filter(({ isNamedWhole }) => isNamedWhole);
  if (named.length > 0) return named;
  const partlyNamed = matches.filter(({ nameWords }) => nameWords > 0);
  if (partlyNamed.length > 0) return partlyNamed;
  const most = Math.max(0, ...matches.map(({ words }) => words));
  const enough = Math.max(Math.min(2, tokenCount), Math.ceil(most / 2));
  return most > 0 ? matches.filter(({ words }) => words >= enough) : [];
}

function matchEntry(entry: McpMarketplaceEntry, wanted: string, tokens: readonly string[]): Match {
  const { id, name, displayName, description, author } = entry;
  const names = [id, name, displayName, ...(KOREAN_NAMES[id] ?? [])].flatMap((one) =>
    one ? [one.toLowerCase()] : [],
  );
  const nameText = names.join(' ');
  const catalogText = [displayName, name, description, author].filter(Boolean).join(' ').toLowerCase();
  const aliases = (CAPABILITIES[id] ?? []).map((alias) => alias.toLowerCase());
  const fullText = [nameText, catalogText, ...aliases].join(' ');
  const alias = aliases.findIndex((one) => one.includes(wanted));
  const count = (fits: (token: string) => boolean) => tokens.filter(fits).length;
  return {
    hasAll: fullText.includes(wanted),
    isNamedWhole: names.some((one) => isNamedIn(one, tokens.join(' '))),
    nameWords: count((token) => nameText.includes(token) || names.some((one) => isNamedIn(one, token))),
    words: count((token) => fullText.includes(token)),
    score:
      (catalogText.includes(wanted) ? 200 : 0) +
      (alias < 0 ? 0 : 100 - alias) +
      10 * count((token) => catalogText.includes(token)),
  };
}

/** As a word or words of their own, perhaps with a particle. Only where the name stands first. */
function isNamedIn(name: string, phrase: string): boolean {
  const start = ` ${phrase} `.indexOf(` ${name}`);
  if (start < 0) return false;
  const [rest = ''] = phrase.slice(start + name.length).split(' ', 1);
  return rest === '' || PARTICLE.test(rest);
}
