#include "core/delay.h"
#include "core/sliding_sum.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

TEST(ArrayQueue, KeepsOrderAndRefusesToReadMoreThanItHas) {
    TwArrayQueue<float> queue;
    const float samples[] = {1, 2, 3, 4, 5};
    float out[5] = {};
    queue.Write(samples, 3);
    queue.Read(out, 2);
    queue.Write(samples + 3, 2);
    EXPECT_THROW(queue.Read(out, 4), TwException);
    EXPECT_EQ(queue.Count(), 3);
    queue.Read(out, 3);
    EXPECT_EQ(std::vector(out, out + 3), (std::vector<float>{3, 4, 5}));
    EXPECT_EQ(queue.Count(), 0);
}

TEST(Delay, IsLateByItsLengthWhateverTheBlocks) {
    for (int length : {0, 1, 4, 20, 500})
        for (int block : {1, 3, 50, 400}) {
            SCOPED_TRACE(testing::Message() << length << ", blocks of " << block);
            TwAudioFilters::Delay<float> apart, inPlace;
            apart.SetLength(length);
            inPlace.SetLength(length);
            int wrong = 0;
            for (int time = 0; time < 1200; time += block) {
                std::vector<float> in(block), out(block);
                for (int i = 0; i < block; ++i) in[i] = time + i + 1;
                apart.Process(in.data(), out.data(), block);
                inPlace.Process(in.data(), in.data(), block);
                wrong += in != out;
                for (int i = 0; i < block; ++i) wrong += out[i] != std::max(time + i + 1 - length, 0);
            }
            EXPECT_EQ(wrong, 0);
        }
}

TEST(Delay, KeepsItsSamplesWhenTheLengthChanges) {
    TwAudioFilters::Delay<float> delay;
    delay.SetLength(4);
    float samples[] = {1, 2, 3, 4}, out[4];
    delay.Process(samples, out, 4);
    delay.SetLength(2);
    delay.SetLength(3);
    delay.Process(samples, out, 4);
    EXPECT_EQ(std::vector(out, out + 4), (std::vector<float>{3, 4, 0, 1}));
}

TEST(SlidingSum, IsThatOfTheLastSamplesAndNeverNegative) {
    SlidingSum sum;
    sum.SetLength(100);
    std::vector<float> all;
    for (int block : {1, 7, 99, 100, 101, 350, 60, 99, 30}) {
        for (int i = 0; i < block; ++i) all.push_back(1.0f / (1 + all.size() % 17));
        sum.AddBlock(&all[all.size() - block], block);
        double expected = 0.0;
        for (size_t i = all.size() > 100 ? all.size() - 100 : 0; i < all.size(); ++i) expected += all[i];
        EXPECT_NEAR(sum.Sum(), expected, 1e-9);
    }
    for (int i = 0; i < 250; ++i) {
        sum.Add(0.0f);
        EXPECT_GE(sum.Sum(), 0.0);
    }
    EXPECT_EQ(sum.Sum(), 0.0);
}

} // namespace
