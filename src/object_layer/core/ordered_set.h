// Keeps things in the order in which they came and finds them without a walk.
#pragma once

#include <cstddef>
#include <list>
#include <map>

namespace ODM {

template <class T>
class OrderedSetC {
public:
  using const_iterator = typename std::list<T>::const_iterator;
  using const_reverse_iterator = typename std::list<T>::const_reverse_iterator;

  OrderedSetC() = default;
  OrderedSetC(const OrderedSetC&) = delete;  // the places point into the list
  OrderedSetC& operator=(const OrderedSetC&) = delete;

  const_iterator begin() const { return order_.begin(); }
  const_iterator end() const { return order_.end(); }
  const_reverse_iterator rbegin() const { return order_.rbegin(); }
  const_reverse_iterator rend() const { return order_.rend(); }
  bool empty() const { return order_.empty(); }
  std::size_t size() const { return order_.size(); }
  const T& front() const { return order_.front(); }

  bool contains(const T& item) const { return places_.count(item) != 0; }
  /// False when it is there already.
  bool add(const T& item) {
    const auto place = order_.insert(order_.end(), item);
    try {
      if (places_.emplace(item, place).second) {
        return true;
      }
    } catch (...) {
      order_.erase(place);
      throw;
    }
    order_.erase(place);
    return false;
  }
  bool remove(const T& item) {
    const auto found = places_.find(item);
    if (found == places_.end()) {
      return false;
    }
    order_.erase(found->second);
    places_.erase(found);
    return true;
  }
  /// Puts another item in the place of one. False when there is no such item.
  bool replace(T from, T to) {
    const auto found = places_.find(from);
    if (found == places_.end()) {
      return false;
    }
    if (from == to) {
      return true;
    }
    const auto place = found->second;
    if (!places_.emplace(to, place).second) {  // it stands elsewhere already
      order_.erase(place);
    } else {
      *place = to;
    }
    places_.erase(from);
    return true;
  }
  /// Equal items keep their order.
  template <class Less>
  void sort(Less less) {
    order_.sort(less);
  }
  void clear() {
    places_.clear();
    order_.clear();
  }

private:
  std::list<T> order_;
  std::map<T, typename std::list<T>::iterator> places_;
};

}  // namespace ODM
