#pragma once

#include "Platform/Windows/View.h"

#include <string>

// A black area where there is no image to show. It takes the focus as the other views do.
class DMEmptyView : public platform::View {
public:
    DMEmptyView(const platform::CreateContext& context, QWidget* parent);

    std::string GetMessage() const; // tells whose images are searched for

private:
    void paintEvent(QPaintEvent* event) override;
};
