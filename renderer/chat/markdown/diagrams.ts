import type { MermaidConfig } from 'mermaid';
import type { DiagramPlugin } from 'streamdown';

/**
 * Draws Mermaid's diagrams; their program comes with the first one. What a model has written mustn't reach out: pictures
 * and links to elsewhere are left out at this level, and nothing in a diagram can change it.
 */
export async function drawDiagram(id: string, source: string, config: MermaidConfig = {}): Promise<string> {
  const { default: mermaid } = await import('mermaid');
  const { svg } = await mermaid.render(id, source, { config: { ...config, securityLevel: 'stricter' } });
  return svg;
}

export const diagrams: DiagramPlugin = {
  name: 'mermaid',
  type: 'diagram',
  language: 'mermaid',
  getMermaid: (config) => ({
    initialize: () => {},
    render: async (id, source) => ({ svg: await drawDiagram(id, source, config as MermaidConfig) }),
  }),
};
