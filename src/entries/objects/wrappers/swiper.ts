import '../../../client/wrappers/carousel/swiper.ts';
