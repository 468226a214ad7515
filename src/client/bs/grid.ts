import type * as Properties from '../../shared/widgets/bs/grid.ts';
import { Container } from '../base/container/container.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, type Look } from '../ui/class-words.ts';
import { styled } from './helper.ts';
import type { Place } from './place.ts';

const container: Look<Properties.BSContainer, Place> = {
  styling: ['type'],
  words: [({ type }) => type || 'container'],
};

const row: Look<Properties.BSRow, Place> = { words: ['row'] };

const cell: Look<Properties.BSCell, Place> = {
  styling: ['xs', 'sm', 'md', 'lg', 'offsetXs', 'offsetSm', 'offsetMd', 'offsetLg'],
  words: [
    ending('col-lg-', 'lg'),
    ending('col-md-', 'md'),
    ending('col-sm-', 'sm'),
    ending('col-xs-', 'xs'),
    ({ xs, sm, md, lg }) => !(xs || sm || md || lg) && 'col-md-4',
    ending('col-xs-offset-', 'offsetXs'),
    ending('col-sm-offset-', 'offsetSm'),
    ending('col-md-offset-', 'offsetMd'),
    ending('col-lg-offset-', 'offsetLg'),
  ],
};

publish({
  BSContainer: styled(Container, container),
  BSRow: styled(Container, row),
  BSCell: styled(Container, cell),
});
