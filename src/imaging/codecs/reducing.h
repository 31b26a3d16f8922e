// Pictures that are read smaller than they are, for when less of them is shown.
#pragma once

#include "imaging/image.h"

#include <span>
#include <vector>

// How often a size can be halved with its longer side still long enough. 0 is never long enough.
int CountHalvings(int width, int height, int enough);

// A picture that is there already. Halved seven times at most; without the memory it stays as it is.
void ReducePicture(CVX_Image& picture, int halvings);

// Each square of pixels becomes one with its mean color, as the rows come.
class PictureReducer {
public:
    struct Picture {
        int width = 0, height = 0, channels = 0;
        bool interlaced = false; // its rows come several times, with some of their pixels
    };
    struct Sum {
        uint32_t red = 0, green = 0, blue = 0, alpha = 0; // the colors multiplied with alpha
    };

    bool Begin(const Picture& picture, int halvings); // false without memory
    uint8_t* GetRoomForRow() { return row_.data(); }
    void TakeRow(int y, int first_x = 0, int step = 1);
    void Finish(int& width, int& height, int& channels, PixelBuffer& pixels);

private:
    std::span<Sum> GetSums(int row);
    void WriteRow(int y);

    Picture picture_ = {};
    int width_ = 0, height_ = 0;
    PixelBuffer pixels_;
    std::vector<uint8_t> row_;
    std::vector<Sum> sums_; // of the row that is at work, or of all when the picture is interlaced
    int row_at_work_ = 0;
};
