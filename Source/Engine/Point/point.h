#pragma once

#include <cstdint>

// Coordinates of maps: y grows upwards.
class GPoint_Point
{
public:
    GPoint_Point() = default;
    GPoint_Point(int32_t x, int32_t y) : m_x(x), m_y(y) {}

    void Get(int32_t& x, int32_t& y) const { x = m_x, y = m_y; }
    void Set(int32_t x, int32_t y) { m_x = x, m_y = y; }
    int32_t GetX() const { return m_x; }
    int32_t GetY() const { return m_y; }
    void SetX(int32_t x) { m_x = x; }
    void SetY(int32_t y) { m_y = y; }
    friend bool operator==(const GPoint_Point&, const GPoint_Point&) = default;

private:
    int32_t m_x = 0, m_y = 0;
};

// The top is the larger y. Left and bottom edge belong to the rectangle, right and top do not.
class GPoint_Rect
{
public:
    GPoint_Rect() = default;
    GPoint_Rect(int32_t left, int32_t top, int32_t right, int32_t bottom)
        : m_leftTop(left, top), m_rightBottom(right, bottom)
    {
    }

    void SetLeftTop(const GPoint_Point& point) { m_leftTop = point; }
    void SetRightBottom(const GPoint_Point& point) { m_rightBottom = point; }
    const GPoint_Point& GetLeftTop() const { return m_leftTop; }
    const GPoint_Point& GetRightBottom() const { return m_rightBottom; }
    bool Contains(const GPoint_Point& point) const
    {
        return m_leftTop.GetX() <= point.GetX() && point.GetX() < m_rightBottom.GetX() &&
               m_rightBottom.GetY() <= point.GetY() && point.GetY() < m_leftTop.GetY();
    }
    friend bool operator==(const GPoint_Rect&, const GPoint_Rect&) = default;

private:
    GPoint_Point m_leftTop, m_rightBottom;
};
