/** Written by `npm run types` from the migrated database. Change the migrations, not this file. */

/** `needed` are the columns that a new row can't do without. */
export interface Tables {
  active_plans: {
    row: {
      client_email: string | null
      plan: unknown
      updated_at: string | null
    }
    needed: never
  }
  assistant_log: {
    row: {
      id: number
      coach_email: string
      query: string
      answer: string | null
      action: string | null
      channel: string
      created_at: string
    }
    needed: 'coach_email' | 'query'
  }
  autopilot_logs: {
    row: {
      id: number
      coach_email: string
      client_email: string
      client_message: string | null
      ai_response: string | null
      model: string | null
      input_tokens: number | null
      output_tokens: number | null
      total_tokens: number | null
      tokens_billed: number | null
      escalated: boolean | null
      whatsapp_sent: boolean | null
      created_at: string
    }
    needed: 'coach_email' | 'client_email'
  }
  autopilot_queue: {
    row: {
      id: number
      coach_email: string
      client_email: string
      message_text: string | null
      created_at: string
      process_after: string
      processing: boolean
      processed_at: string | null
      skipped: boolean
      claimed_at: string | null
      failing_since: string | null
      asked_at: string
      told_at: string | null
      is_searched: boolean
    }
    needed: 'coach_email' | 'client_email' | 'process_after'
  }
  best_sets: {
    row: {
      client_email: string
      exercise_name: string
      weight: string
      reps: string
      kilos: number
      orm: number
      log_date: string
    }
    needed: 'client_email' | 'exercise_name' | 'weight' | 'reps' | 'kilos' | 'orm' | 'log_date'
  }
  body_measurements: {
    row: {
      id: number
      client_email: string
      coach_email: string | null
      date: string
      notes: string | null
      shoulders: number | null
      chest: number | null
      right_arm_relax: number | null
      right_arm_flex: number | null
      left_arm_relax: number | null
      left_arm_flex: number | null
      right_quad: number | null
      left_quad: number | null
      right_ham: number | null
      left_ham: number | null
      waist: number | null
      hips: number | null
      updated_at: string
    }
    needed: 'client_email' | 'date'
  }
  body_photos: {
    row: {
      id: number
      client_email: string
      coach_email: string | null
      photo_paths: string[] | null
      source: string | null
      measurements: unknown
      weak_points: unknown
      uploaded_at: string
    }
    needed: 'client_email'
  }
  checkins: {
    row: {
      id: number
      client_email: string
      coach_email: string | null
      week_date: string
      energy_level: number | null
      sleep_quality: number | null
      motivation: number | null
      adherence: number | null
      notes: string | null
      weight: number | null
      photo_count: number | null
      submitted_at: string
      created_at: string
    }
    needed: 'client_email' | 'week_date'
  }
  churn_alerts: {
    row: {
      id: number
      coach_email: string
      client_email: string
      client_name: string | null
      risk_score: number | null
      reasons: string[] | null
      suggested_message: string | null
      status: string
      created_at: string
    }
    needed: 'coach_email' | 'client_email'
  }
  client_ai_reports: {
    row: {
      id: number
      coach_email: string
      client_email: string
      content: string | null
      sent_at: string
    }
    needed: 'coach_email' | 'client_email'
  }
  client_debt_transactions: {
    row: {
      id: number
      client_email: string
      coach_email: string
      type: string
      status: string
      category: string | null
      amount: number
      description: string | null
      note: string | null
      txn_date: string
      created_by: string | null
      origin: string | null
      created_at: string
      receipt_id: number | null
      by_receipt: boolean
      for_months: number[] | null
      with_payment: number | null
      is_reported: boolean
      written_off: number | null
      hidden_months: number[] | null
    }
    needed: 'client_email' | 'coach_email' | 'type' | 'amount'
  }
  client_deputies: {
    row: {
      id: number
      client_email: string
      deputy_email: string
      senior_email: string
      created_at: string
    }
    needed: 'client_email' | 'deputy_email' | 'senior_email'
  }
  client_notes: {
    row: {
      id: number
      coach_email: string
      client_email: string
      body: string
      kind: string
      created_at: string
    }
    needed: 'coach_email' | 'client_email' | 'body'
  }
  client_packages: {
    row: {
      id: number
      client_email: string
      coach_email: string
      plan_months: number | null
      start_date: string | null
      end_date: string | null
      sessions_total: number | null
      sessions_used: number | null
      amount_total: number | null
      amount_paid: number | null
      notes: string | null
      status: string | null
      created_at: string
      entry: string | null
      updated_at: string
      months_paid: number
    }
    needed: 'client_email' | 'coach_email'
  }
  client_payments: {
    row: {
      id: number
      client_email: string
      coach_email: string
      seq: number
      total: number
      period: number
      period_start: string
      period_end: string
      list_price: number
      amount: number
      charge_id: number | null
      is_let_go: boolean
      written_off: number | null
      hidden_by: number | null
      is_dropped: boolean
      paid: boolean
      paid_at: string | null
      paid_by: string | null
      receipt_id: number | null
      is_unmarked: boolean
      created_at: string
      let_off: number
    }
    needed:
      | 'client_email'
      | 'coach_email'
      | 'seq'
      | 'total'
      | 'period'
      | 'period_start'
      | 'period_end'
      | 'list_price'
      | 'amount'
  }
  client_token_spends: {
    row: {
      id: number
      client_email: string
      amount: number
      kind: string | null
      label: string | null
      created_at: string
      refunded_at: string | null
    }
    needed: 'client_email' | 'amount'
  }
  clients: {
    row: {
      email: string
      name: string | null
      phone: string | null
      coach_email: string | null
      created_at: string
      updated_at: string
      plan_type: string | null
      coaching_start: string
      coaching_end: string
      coached_since: string | null
      periods: number
      period_months: number | null
      has_own_dates: boolean
      was_over: boolean
      is_asked: boolean
      gender: string | null
      goal: string | null
      age: number | null
      height: number | null
      current_weight: number | null
      body_fat: number | null
      activity_level: string | null
      enhancement_status: string | null
      target_calories: number | null
      target_protein: number | null
      target_carbs: number | null
      target_fat: number | null
      target_water: number | null
      injuries: unknown
      peak_week_start: string | null
      stage_date: string | null
      period_active: boolean | null
      period_updated_at: string | null
      last_seen: string | null
      acq_source: string | null
      frozen_until: string | null
      freeze_blocked_until: string | null
      training_cycle_start: string | null
      deload: unknown
      cardio_daily_min: number | null
      checkin_day: number | null
      subscription_price: number | null
      auto_renew: boolean
      last_auto_renew_at: string | null
      client_type: string | null
      studio_owner_email: string | null
      sessions_remaining: number | null
      no_show_count: number
      referral_code: string | null
      referred_by_code: string | null
      winback_sent_at: string | null
      renewal_nudge_end: string | null
      renewal_nudge_card: boolean
      period_end_push: string | null
      charge_push_at: string | null
      checkin_push_at: string | null
      freelancer_status: string | null
      freelancer_plan: string | null
      pending_since: string | null
      freelancer_since: string | null
      tokens_balance: number | null
      waiver_signed_at: string | null
      waiver_version: string | null
      unfrozen_at: string | null
      agreed_at: string | null
      running_plan: string | null
      earlier_period: unknown
      would_renew: boolean
      lapse_told: string | null
    }
    needed: 'email' | 'coaching_start' | 'coaching_end'
  }
  coach_activity: {
    row: {
      id: number
      coach_email: string
      coach_role: string | null
      event: string
      severity: string
      meta: unknown
      session_id: string | null
      ua: string | null
      created_at: string
    }
    needed: 'coach_email' | 'event'
  }
  coach_deputies: {
    row: {
      id: number
      senior_email: string
      deputy_email: string
      active: boolean
      note: string | null
      created_at: string
      agreed_at: string | null
    }
    needed: 'senior_email' | 'deputy_email'
  }
  coach_exercises: {
    row: {
      id: number
      coach_email: string
      name: string
      muscle_group: string | null
      video_url: string | null
      thumb_url: string | null
      cues: string | null
      created_at: string
      updated_at: string
    }
    needed: 'coach_email' | 'name'
  }
  coach_expenses: {
    row: {
      id: number
      coach_email: string
      expense_date: string
      category: string | null
      description: string | null
      amount: number
      created_at: string
    }
    needed: 'coach_email' | 'amount'
  }
  coach_foods: {
    row: {
      id: number
      coach_email: string
      name: string
      calories: number
      protein: number
      carbs: number
      fat: number
      fiber: number | null
      unit_g: number | null
      note: string | null
      created_at: string
      updated_at: string
    }
    needed: 'coach_email' | 'name'
  }
  coach_meetings: {
    row: {
      id: number
      coach_email: string
      client_email: string
      starts_at: string
      duration_min: number
      kind: string
      location: string | null
      topic: string | null
      status: string
      created_at: string
      updated_at: string
    }
    needed: 'coach_email' | 'client_email' | 'starts_at'
  }
  coach_notifications: {
    row: {
      id: number
      coach_email: string
      client_email: string | null
      client_name: string | null
      read: boolean | null
      data: unknown
      created_at: string
      entry: string | null
      is_past: boolean | null
      is_open: boolean | null
    }
    needed: 'coach_email'
  }
  coach_sales: {
    row: {
      id: number
      coach_email: string
      client_email: string | null
      client_name: string | null
      plan_months: number | null
      plan_price: number | null
      status: string
      lead_phone: string | null
      lead_note: string | null
      source: string | null
      created_at: string
      closed_at: string | null
    }
    needed: 'coach_email'
  }
  coach_tokens: {
    row: {
      coach_email: string
      balance: number
      updated_at: string
    }
    needed: 'coach_email'
  }
  coaches: {
    row: {
      id: number
      email: string
      name: string | null
      phone: string | null
      whatsapp_number: string | null
      role: string | null
      created_at: string
      updated_at: string
      plans: unknown
      plan_prices: unknown
      logo_url: string | null
      cover_url: string | null
      brand_color: string | null
      tagline: string | null
      app_name: string | null
      app_icon_url: string | null
      icon_src_url: string | null
      icon_frame_color: string | null
      acq_source: string | null
      acq_ref: string | null
      referral_code: string | null
      referred_by_code: string | null
      referral_rewarded: boolean
      referral_enabled: boolean
      referral_reward: string | null
      is_presenter: boolean
      presenter_first_pct: number
      presenter_recurring_pct: number
      presenter_recurring_type: string
      biz_number: string | null
      biz_type: string | null
      biz_address: string | null
      biz_phone: string | null
      vat_rate: number | null
      autopilot_active: boolean | null
      autopilot_until: string | null
      autopilot_plan: string | null
      recommended_rank: number | null
      recommended_note: string | null
    }
    needed: 'email'
  }
  coaching_splits: {
    row: {
      id: number
      client_email: string
      senior_email: string
      deputy_email: string
      deputy_pct: number
      collector: string
      active: boolean
      created_at: string
      updated_at: string
      agreed_at: string | null
      earlier_pct: number | null
      earlier_collector: string | null
    }
    needed: 'client_email' | 'senior_email' | 'deputy_email'
  }
  custom_exercises: {
    row: {
      id: number
      name: string
      muscle_group: string | null
      video_url: string | null
      cues: string | null
      created_at: string
    }
    needed: 'name'
  }
  cycle_history: {
    row: {
      id: string
      client_email: string
      coach_email: string
      status: string
      goal: string | null
      details: string | null
      start_date: string | null
      end_date: string | null
      compounds: unknown
      created_at: string | null
    }
    needed: 'client_email' | 'coach_email' | 'status'
  }
  cycles: {
    row: {
      id: string
      client_email: string
      coach_email: string
      status: string
      goal: string | null
      details: string | null
      start_date: string | null
      compounds: unknown
      updated_at: string | null
      created_at: string | null
    }
    needed: 'client_email' | 'coach_email'
  }
  daily_cardio: {
    row: {
      client_email: string
      date: string
      seconds: number
      minutes: number | null
      running_since: string | null
      updated_at: string
    }
    needed: 'client_email' | 'date'
  }
  daily_habits: {
    row: {
      client_email: string
      date: string
      water: boolean
      nutrition: boolean
      sleep: boolean
      activity: boolean
      mood: number | null
      sleep_hours: number | null
      updated_at: string
    }
    needed: 'client_email' | 'date'
  }
  daily_steps: {
    row: {
      client_email: string
      date: string
      steps: number | null
      source: string | null
      updated_at: string | null
    }
    needed: 'client_email' | 'date'
  }
  exercise_notes: {
    row: {
      id: number
      client_email: string
      exercise_key: string
      exercise_name: string | null
      note: string
      kind: string
      done: boolean
      coach_reply: string | null
      coach_reply_at: string | null
      created_at: string
      entry: string | null
      started_at: string | null
    }
    needed: 'client_email' | 'exercise_key' | 'note'
  }
  exercises: {
    row: {
      id: number
      name: string
      muscle_group: string | null
      sub_muscle_group: string | null
      secondary_muscles: string[] | null
      equipment: string | null
      difficulty: string | null
      video_url: string | null
      description: string | null
      compound: boolean | null
    }
    needed: 'name'
  }
  feed_likes: {
    row: {
      post_id: number
      user_email: string
      created_at: string
    }
    needed: 'post_id' | 'user_email'
  }
  feed_posts: {
    row: {
      id: number
      coach_email: string
      author_email: string
      author_name: string | null
      content: string | null
      image_url: string | null
      created_at: string
    }
    needed: 'coach_email' | 'author_email'
  }
  feed_reports: {
    row: {
      id: number
      post_id: number
      reporter_email: string
      post_author: string | null
      coach_email: string | null
      reason: string
      status: string
      created_at: string
    }
    needed: 'post_id' | 'reporter_email' | 'reason'
  }
  food_items: {
    row: {
      id: number
      name: string
      category: string | null
      calories: number | null
      protein: number | null
      carbs: number | null
      fat: number | null
    }
    needed: 'name'
  }
  food_logs: {
    row: {
      id: number
      client_email: string
      log_date: string
      meal_type: string | null
      food_name: string | null
      grams: number | null
      calories: number | null
      protein: number | null
      carbs: number | null
      fat: number | null
      created_at: string
      entry: string | null
    }
    needed: 'client_email' | 'log_date'
  }
  food_reference: {
    row: {
      id: number
      name: string
      name_en: string | null
      kcal: number
      protein: number | null
      carbs: number | null
      fat: number | null
      fiber: number | null
      sodium: number | null
    }
    needed: 'name' | 'kcal'
  }
  food_reference_next: {
    row: {
      load: string
      name: string
      name_en: string | null
      kcal: number
      protein: number | null
      carbs: number | null
      fat: number | null
      fiber: number | null
      sodium: number | null
      created_at: string
    }
    needed: 'load' | 'name' | 'kcal'
  }
  group_messages: {
    row: {
      id: number
      coach_email: string
      sender_email: string
      sender_name: string | null
      content: string | null
      file_url: string | null
      file_name: string | null
      created_at: string
      entry: string | null
      log_id: number | null
    }
    needed: 'coach_email' | 'sender_email'
  }
  intake_forms: {
    row: {
      id: number
      full_name: string
      phone: string | null
      email: string | null
      answers: unknown
      pdf_url: string | null
      created_at: string
      payment_status: string
      payment_ref: string | null
      payment_amount: number | null
      payment_proof_url: string | null
      plan_label: string | null
      verified_at: string | null
      work_started_at: string | null
      refunded_at: string | null
      refund_note: string | null
      mail_waits: boolean
    }
    needed: 'full_name'
  }
  messages: {
    row: {
      id: number
      coach_email: string
      client_email: string
      sender_email: string
      content: string | null
      file_url: string | null
      file_name: string | null
      is_ai_reply: boolean
      tokens_used: number | null
      created_at: string
      entry: string | null
      is_automatic: boolean
    }
    needed: 'coach_email' | 'client_email' | 'sender_email'
  }
  nutrition_plans: {
    row: {
      client_email: string
      plan: unknown
      archive: unknown
      day_targets: unknown
      updated_at: string
      charges: number[] | null
      avoid: string[]
    }
    needed: 'client_email'
  }
  peak_week_plans: {
    row: {
      client_email: string
      coach_email: string | null
      peak_week_start: string | null
      stage_date: string | null
      days: unknown
      updated_at: string | null
    }
    needed: 'client_email'
  }
  pending_changes: {
    row: {
      id: number
      senior_email: string
      deputy_email: string
      client_email: string
      kind: string
      payload: unknown
      summary: string | null
      status: string
      note: string | null
      created_at: string
      decided_at: string | null
      charges: number[] | null
      is_new: boolean
      plan_seen: string | null
      avoid: string[] | null
    }
    needed: 'senior_email' | 'deputy_email' | 'client_email' | 'kind' | 'payload'
  }
  plan_templates: {
    row: {
      id: number
      coach_email: string
      kind: string
      name: string
      plan: unknown
      created_at: string
    }
    needed: 'coach_email' | 'kind' | 'name' | 'plan'
  }
  presenter_payments: {
    row: {
      id: number
      presenter_email: string
      referred_email: string
      amount: number
      kind: string
      pay_month: string
      note: string | null
      created_at: string
    }
    needed: 'presenter_email' | 'referred_email' | 'amount'
  }
  presenter_referrals: {
    row: {
      id: number
      presenter_email: string
      referred_name: string | null
      referred_email: string
      created_at: string
    }
    needed: 'presenter_email' | 'referred_email'
  }
  presenters: {
    row: {
      id: number
      name: string
      phone: string | null
      markets: string
      pct: number
      active: boolean
      note: string | null
      created_at: string
      updated_at: string
      entry: string | null
    }
    needed: 'name'
  }
  progress_entries: {
    row: {
      id: string
      client_email: string
      coach_email: string
      date: string
      weight: number | null
      body_fat_pct: number | null
      notes: string | null
      measurements: unknown
      entry_type: string | null
      created_at: string | null
      updated_at: string
    }
    needed: 'client_email' | 'coach_email' | 'date'
  }
  push_tokens: {
    row: {
      user_email: string
      onesignal_player_id: string | null
      updated_at: string | null
      session_id: string | null
    }
    needed: 'user_email'
  }
  receipts: {
    row: {
      id: number
      receipt_number: string
      coach_email: string
      client_email: string
      client_name: string | null
      amount: number
      description: string | null
      payment_method: string | null
      notes: string | null
      receipt_date: string
      coach_name: string | null
      coach_logo_url: string | null
      created_at: string
      business_name: string | null
      biz_number: string | null
      biz_type: string | null
      biz_address: string | null
      biz_phone: string | null
      vat_rate: number | null
      split_deputy_email: string | null
      split_pct: number | null
      split_collector: string | null
      cancelled_at: string | null
      cancelled_reason: string | null
    }
    needed: 'receipt_number' | 'coach_email' | 'client_email' | 'amount' | 'receipt_date'
  }
  recipes: {
    row: {
      id: number
      name: string
      category: string | null
      type: string | null
      prep_time: number | null
      calories: number | null
      protein: number | null
      carbs: number | null
      fat: number | null
      ingredients: string[] | null
      instructions: string | null
    }
    needed: 'name'
  }
  referrals: {
    row: {
      id: number
      coach_email: string
      referrer_email: string
      referee_email: string
      referee_name: string | null
      status: string
      reward_note: string | null
      created_at: string
      rewarded_at: string | null
    }
    needed: 'coach_email' | 'referrer_email' | 'referee_email'
  }
  scheduled_messages: {
    row: {
      id: number
      coach_email: string
      message: string | null
      recurring: boolean | null
      time_of_day: string | null
      scheduled_time: string | null
      sent: boolean
      last_sent_date: string | null
      send_time: string | null
      days_of_week: number[] | null
      is_posted: boolean
      sending_since: string | null
      reached: number
    }
    needed: 'coach_email'
  }
  seen_chats: {
    row: {
      reader_email: string
      client_email: string
      seen_at: string
    }
    needed: 'reader_email' | 'client_email' | 'seen_at'
  }
  shop_orders: {
    row: {
      id: number
      tg_chat_id: number
      tg_username: string | null
      tg_name: string | null
      product_id: number | null
      product_name: string | null
      product_price: number | null
      product_cost: number | null
      qty: number
      presenter_id: number | null
      presenter_email: string | null
      presenter_name: string | null
      commission_pct: number | null
      commission_amount: number | null
      customer_name: string | null
      customer_phone: string | null
      address: string | null
      payment_method: string | null
      status: string
      step: string
      note: string | null
      created_at: string
      updated_at: string
      submitted_at: string | null
      is_price_asked: boolean
    }
    needed: 'tg_chat_id'
  }
  shop_products: {
    row: {
      id: number
      name: string
      category: string | null
      description: string | null
      spec: string | null
      price: number | null
      was_price: number | null
      cost: number | null
      image_url: string | null
      tag: string | null
      in_stock: boolean
      visible: boolean
      sort_order: number
      created_at: string
      updated_at: string
      entry: string | null
    }
    needed: 'name'
  }
  signed_documents: {
    row: {
      id: number
      client_email: string
      coach_email: string | null
      doc_type: string | null
      full_name: string | null
      id_number: string | null
      answers: unknown
      signature_data: string | null
      user_agent: string | null
      signed_at: string
    }
    needed: 'client_email'
  }
  split_settlements: {
    row: {
      id: number
      senior_email: string
      deputy_email: string
      amount: number
      direction: string
      settled_at: string
      note: string | null
      created_by: string | null
      created_at: string
      agreed_at: string | null
    }
    needed: 'senior_email' | 'deputy_email' | 'amount' | 'direction'
  }
  steps_logs: {
    row: {
      client_email: string
      log_date: string
      steps: number | null
      updated_at: string
    }
    needed: 'client_email' | 'log_date'
  }
  studio_bookings: {
    row: {
      id: number
      slot_id: number
      owner_email: string
      client_email: string
      coach_email: string | null
      workout: string | null
      status: string
      punched: boolean
      credited: boolean
      attended: boolean | null
      created_at: string
      cancelled_at: string | null
      moved_up: boolean
      pays_at_start: boolean
    }
    needed: 'slot_id' | 'owner_email' | 'client_email'
  }
  studio_class_types: {
    row: {
      id: number
      owner_email: string
      name: string
      color: string
      default_coach_email: string | null
      default_capacity: number
      duration_min: number
      created_at: string
    }
    needed: 'owner_email' | 'name'
  }
  studio_coach_bookings: {
    row: {
      id: number
      slot_id: number
      owner_email: string
      coach_email: string
      status: string
      gave_way: boolean
      created_at: string
    }
    needed: 'slot_id' | 'owner_email' | 'coach_email'
  }
  studio_coaches: {
    row: {
      id: number
      studio_owner_email: string
      coach_email: string
      status: string
      created_at: string
    }
    needed: 'studio_owner_email' | 'coach_email'
  }
  studio_package_orders: {
    row: {
      id: number
      owner_email: string
      client_email: string
      package_id: number | null
      name: string | null
      kind: string | null
      sessions: number | null
      months: number | null
      price: number | null
      status: string
      applied: boolean
      created_at: string
      approved_at: string | null
    }
    needed: 'owner_email' | 'client_email'
  }
  studio_packages: {
    row: {
      id: number
      owner_email: string
      name: string
      kind: string
      sessions: number | null
      months: number | null
      price: number | null
      active: boolean | null
      created_at: string
    }
    needed: 'owner_email' | 'name' | 'kind'
  }
  studio_punch_log: {
    row: {
      id: number
      owner_email: string
      client_email: string
      booking_id: number | null
      delta: number
      reason: string | null
      by_email: string | null
      created_at: string
    }
    needed: 'owner_email' | 'client_email' | 'delta'
  }
  studio_recurring_classes: {
    row: {
      id: number
      owner_email: string
      class_type_id: number | null
      weekday: number
      start_time: string
      duration_min: number
      coach_email: string | null
      max_trainees: number
      active: boolean
      created_at: string
    }
    needed: 'owner_email' | 'weekday' | 'start_time'
  }
  studio_slots: {
    row: {
      id: number
      owner_email: string
      slot_start: string
      slot_end: string | null
      max_trainees: number
      class_type_id: number | null
      coach_email: string | null
      recurring_id: number | null
      title: string | null
      status: string
      visible: boolean
      booked_count: number
      created_at: string
      updated_at: string
    }
    needed: 'owner_email' | 'slot_start'
  }
  studio_waitlist: {
    row: {
      id: number
      owner_email: string
      slot_id: number
      client_email: string
      created_at: string
    }
    needed: 'owner_email' | 'slot_id' | 'client_email'
  }
  studios: {
    row: {
      owner_email: string
      name: string | null
      created_at: string
      updated_at: string
    }
    needed: 'owner_email'
  }
  tg_updates: {
    row: {
      update_id: number
      seen_at: string
    }
    needed: 'update_id'
  }
  token_requests: {
    row: {
      id: number
      coach_email: string
      coach_name: string | null
      tokens: number
      price: number | null
      status: string
      requester_kind: string | null
      created_at: string
    }
    needed: 'coach_email' | 'tokens'
  }
  token_usage: {
    row: {
      id: number
      coach_email: string
      amount: number
      kind: string
      label: string | null
      balance_after: number | null
      created_at: string
      refunded_at: string | null
    }
    needed: 'coach_email' | 'amount' | 'kind'
  }
  training_plans: {
    row: {
      client_email: string
      plan: unknown
      updated_at: string
      charges: number[] | null
    }
    needed: 'client_email'
  }
  user_blocks: {
    row: {
      id: number
      user_email: string
      blocked_email: string
      created_at: string
    }
    needed: 'user_email' | 'blocked_email'
  }
  v_presenter_commissions: {
    row: {
      presenter_id: number | null
      presenter_name: string | null
      markets: string | null
      current_pct: number | null
      orders: number | null
      gross: number | null
      profit: number | null
      commission: number | null
      pending_orders: number | null
      pending_commission: number | null
    }
    needed: never
  }
  v_product_profit: {
    row: {
      product_id: number | null
      product_name: string | null
      orders: number | null
      units: number | null
      revenue: number | null
      cost: number | null
      profit: number | null
      commissions: number | null
      missing_cost: boolean | null
    }
    needed: never
  }
  v_split_balance: {
    row: {
      senior_email: string | null
      deputy_email: string | null
      gross: number | null
      receipts_count: number | null
      cancelled_count: number | null
      owed_to_deputy: number | null
      owed_to_senior: number | null
      paid_to_deputy: number | null
      paid_to_senior: number | null
      net: number | null
      unconfirmed_debt: number | null
    }
    needed: never
  }
  v_split_ledger: {
    row: {
      receipt_id: number | null
      receipt_number: string | null
      client_email: string | null
      client_name: string | null
      senior_email: string | null
      deputy_email: string | null
      amount: number | null
      pct: number | null
      collector: string | null
      receipt_date: string | null
      cancelled: boolean | null
      deputy_share: number | null
    }
    needed: never
  }
  weigh_in_reports: {
    row: {
      client_email: string
      week_start: string
      sent_at: string
    }
    needed: 'client_email' | 'week_start'
  }
  workout_logs: {
    row: {
      id: number
      client_email: string
      log_date: string
      day_name: string | null
      exercises: unknown
      notes: string | null
      minutes: number | null
      total_volume: number | null
      created_at: string
      started_at: string | null
      version: number | null
      notice: unknown
    }
    needed: 'client_email' | 'log_date'
  }
}

export interface Procedures {
  _in_community: {
    args: { coach: string | null }
    result: boolean | null
  }
  account_right: {
    args: { p_caller: string | null; p_email: string | null }
    result: string | null
  }
  account_sums: {
    args: { p_client: string | null }
    result: {
      balance: number | null
      open_months: number | null
      left_over: number | null
      owed_since: string | null
    }[]
  }
  activate_deputy_coach: {
    args: { p_email: string | null }
    result: string | null
  }
  activity_by_coach: {
    args: { p_since: string | null }
    result: {
      coach_email: string | null
      coach_role: string | null
      views: number | null
      warns: number | null
      alerts: number | null
      last: string | null
    }[]
  }
  add_business_days: {
    args: { p_from: string | null; p_days: number | null }
    result: string | null
  }
  add_churn_alert: {
    args: {
      p_client: string | null
      p_score: number | null
      p_reasons: string[] | null
      p_message: string | null
    }
    result: number | null
  }
  add_income: {
    args: { p_description: string | null; p_amount: number | null; p_day?: string | null }
    result: Tables['coach_sales']['row'] | null
  }
  add_injury: {
    args: { p_client: string | null; p_note: string | null }
    result: unknown[]
  }
  add_payment: {
    args: {
      p_client: string | null
      p_amount: number | null
      p_method?: string | null
      p_date?: string | null
      p_note?: string | null
      p_for_months?: number[] | null
      p_charge_as?: string | null
    }
    result: Tables['client_debt_transactions']['row'] | null
  }
  add_studio_coach: {
    args: { p_studio: string | null; p_email: string | null; p_name: string | null }
    result: boolean | null
  }
  add_to_package: {
    args: { p_id: number | null; p_sessions?: number | null; p_paid?: number | null }
    result: Tables['client_packages']['row'][]
  }
  add_web_lead: {
    args: { p_coach: string | null; p_name: string | null; p_phone: string | null; p_note: string | null }
    result: string | null
  }
  agree_as_deputy: {
    args: { p_senior?: string | null }
    result: string | null
  }
  agree_for: {
    args: { p_client: string | null; p_coach: string | null }
    result: boolean | null
  }
  agree_to_collect: {
    args: { p_split: number | null; p_pct: number | null }
    result: string | null
  }
  agree_to_payment: {
    args: { p_id: number | null }
    result: string | null
  }
  amounts: {
    args: object
    result: unknown
  }
  answer_coach: {
    args: { p_coach: string | null; p_agrees: boolean | null }
    result: string | null
  }
  approve_freelancer: {
    args: {
      p_client: string | null
      p_tokens?: number | null
      p_renew?: boolean | null
      p_plan?: string | null
    }
    result: unknown
  }
  approve_package_order: {
    args: { p_order: number | null; p_is_paid?: boolean | null }
    result: { sessions_remaining: number | null; coaching_end: string | null }[]
  }
  as_coach: {
    args: object
    result: string | null
  }
  ask_for_track: {
    args: { p_plan: string | null; p_waiver_version: string | null }
    result: Tables['clients']['row'] | null
  }
  begin_order: {
    args: {
      p_chat: number | null
      p_username: string | null
      p_name: string | null
      p_product: string | null
    }
    result: Tables['shop_orders']['row'] | null
  }
  begin_sending: {
    args: {
      p_message: number | null
      p_coach: string | null
      p_day: string | null
      p_people: string[] | null
    }
    result: string[] | null
  }
  bell_notices: {
    args: { p_coach?: string | null }
    result: Tables['coach_notifications']['row'][]
  }
  belongs_here: {
    args: object
    result: boolean | null
  }
  brought_coaches: {
    args: object
    result: { name: string | null; is_active: boolean | null; referral_rewarded: boolean | null }[]
  }
  build_payment_schedule: {
    args: { p_client: string | null }
    result: number | null
  }
  buy_autopilot_hours: {
    args: { p_hours: number | null }
    result: unknown
  }
  caller_email: {
    args: object
    result: string | null
  }
  cancel_deload: {
    args: { p_client: string | null }
    result: boolean | null
  }
  cancel_receipt: {
    args: { p_id: number | null; p_reason?: string | null }
    result: string | null
  }
  choose_presenter: {
    args: { p_order: number | null; p_presenter?: number | null }
    result: Tables['shop_orders']['row'] | null
  }
  claim_moved_up: {
    args: object
    result: {
      booking_id: number | null
      client_email: string | null
      slot_start: string | null
      class: string | null
      pays_at_start: boolean | null
    }[]
  }
  claim_replies: {
    args: { p_dangerous?: number[] | null; p_known?: number[] | null }
    result: {
      id: number | null
      coach_email: string | null
      client_email: string | null
      message_text: string | null
      state: string | null
      is_told: boolean | null
    }[]
  }
  client_debts: {
    args: { p_clients: string[] | null; p_coach?: string | null }
    result: { client_email: string | null; balance: number | null; open_months: number | null }[]
  }
  client_money: {
    args: { p_client: string | null }
    result: {
      payments: Tables['client_payments']['row'][] | null
      splits: Tables['coaching_splits']['row'][] | null
      next_split: number | null
      package: Tables['client_packages']['row'] | null
      ledger: Tables['client_debt_transactions']['row'][] | null
      balance: number | null
      open_months: number | null
      left_over: number | null
      owed_since: string | null
      receipts: Tables['receipts']['row'][] | null
      prices: unknown
    } | null
  }
  close_charge: {
    args: { p_spend_id: number | null }
    result: null
  }
  close_reports: {
    args: { p_post: number | null; p_remove: boolean | null }
    result: number | null
  }
  closed_coaches: {
    args: object
    result: string[]
  }
  coach_names: {
    args: object
    result: { email: string | null; name: string | null }[]
  }
  coach_of: {
    args: { p_trainee: string | null }
    result: string | null
  }
  coach_who_asks: {
    args: object
    result: { email: string | null; name: string | null; phone: string | null; ends_key: boolean | null }[]
  }
  coached_among: {
    args: { p_trainees: string[] | null }
    result: string[]
  }
  coached_studios: {
    args: object
    result: string[]
  }
  correct_sessions: {
    args: { p_client: string | null; p_shown: number | null; p_holds: number | null }
    result: null
  }
  count_ai_request: {
    args: { p_email: string | null }
    result: string | null
  }
  decide_claim: {
    args: { p_id: number | null; p_status: string | null; p_for_months?: number[] | null }
    result: Tables['client_debt_transactions']['row'] | null
  }
  decide_proposal: {
    args: {
      p_id: number | null
      p_approve: boolean | null
      p_seen?: string | null
      p_targets?: unknown
      p_keeps_avoided?: boolean | null
    }
    result: string | null
  }
  decide_token_request: {
    args: { p_id: number | null; p_status: string | null }
    result: { done: boolean | null; status: string | null; balance: number | null } | null
  }
  decline_as_deputy: {
    args: { p_senior: string | null }
    result: boolean | null
  }
  delete_class: {
    args: { p_slot: number | null }
    result: boolean | null
  }
  delete_client_data: {
    args: { p_email: string | null; p_by?: string | null }
    result: unknown
  }
  deputy_selftest: {
    args: { p_client: string | null }
    result: { בדיקה: string | null; תוצאה: boolean | null; פרטים: string | null }[]
  }
  deputy_threads: {
    args: object
    result: { coach_email: string | null; client_email: string | null }[]
  }
  deputy_trainees: {
    args: object
    result: string[]
  }
  devices_of: {
    args: { p_people: string[] | null }
    result: string[]
  }
  drop_months: {
    args: { p_months: number[] | null }
    result: number | null
  }
  due_punches: {
    args: object
    result: number[]
  }
  end_cycle: {
    args: { p_client: string | null }
    result: Tables['cycle_history']['row'][]
  }
  end_sending: {
    args: {
      p_message: number | null
      p_day: string | null
      p_taken: string[] | null
      p_is_done: boolean | null
    }
    result: null
  }
  expected_shares: {
    args: object
    result: {
      client_email: string | null
      client_name: string | null
      price: number | null
      deputy_pct: number | null
      collector: string | null
      is_agreed: boolean | null
    }[]
  }
  expire_freelancer_requests: {
    args: object
    result: number | null
  }
  former_coaches: {
    args: object
    result: { coach_email: string | null; client_email: string | null }[]
  }
  former_debts: {
    args: object
    result: {
      client_email: string | null
      client_name: string | null
      balance: number | null
      pending: number | null
    }[]
  }
  freelancer_plan_spec: {
    args: { p_plan: string | null }
    result: { tokens: number | null; label: string | null }[]
  }
  give_package: {
    args: { p_client: string | null; p_package: number | null; p_is_paid?: boolean | null }
    result: { sessions_remaining: number | null; coaching_end: string | null }[]
  }
  grant_client_tokens: {
    args: { p_client: string | null; p_tokens: number | null }
    result: number | null
  }
  grant_coach_tokens: {
    args: { p_coach: string | null; p_tokens: number | null; p_kind?: string | null; p_label?: string | null }
    result: number | null
  }
  handle_alarm: {
    args: { p_id: number | null; p_handled?: boolean | null }
    result: number[]
  }
  hidden_before: {
    args: object
    result: unknown
  }
  income_sums: {
    args: { p_since: string | null }
    result: { total: number | null; since: number | null } | null
  }
  is_admin: {
    args: object
    result: boolean | null
  }
  is_deputy_client: {
    args: { p_client: string | null }
    result: boolean | null
  }
  is_known_address: {
    args: { p_email: string | null }
    result: boolean | null
  }
  is_member: {
    args: { p_email: string | null }
    result: boolean | null
  }
  is_senior: {
    args: object
    result: boolean | null
  }
  is_staff: {
    args: object
    result: boolean | null
  }
  is_trainee: {
    args: object
    result: boolean | null
  }
  issue_receipt: {
    args: {
      p_client: string | null
      p_amount: number | null
      p_description: string | null
      p_date: string | null
      p_method?: string | null
      p_notes?: string | null
      p_payments?: number[] | null
      p_for_months?: number[] | null
      p_charge_as?: string | null
    }
    result: Tables['receipts']['row'] | null
  }
  lapsed_requests: {
    args: object
    result: { email: string | null; pending_since: string | null }[]
  }
  latest_activity: {
    args: { p_since: string | null; p_severity: string | null; p_most: number | null }
    result: Tables['coach_activity']['row'][]
  }
  league_sums: {
    args: { p_people: string[] | null; p_from: string | null; p_until: string | null }
    result: {
      email: string | null
      workouts: number | null
      trained: string[] | null
      volume: number | null
      nutri_days: number | null
      checkins: number | null
      prs: number | null
      steps: number | null
    }[]
  }
  leave_reply: {
    args: { p_item: number | null; p_notice?: string | null; p_text?: string | null }
    result: string | null
  }
  manages_accounts: {
    args: { p_caller: string | null }
    result: boolean | null
  }
  mark_payment_paid: {
    args: { p_id: number | null; p_method?: string | null; p_paid_now?: number | null }
    result: string | null
  }
  merge_workout_logs: {
    args: { p_ids: number[] | null }
    result: unknown
  }
  my_coach: {
    args: object
    result: string | null
  }
  my_coaches: {
    args: object
    result: string[]
  }
  my_seniors: {
    args: object
    result: string[]
  }
  my_studio: {
    args: object
    result: string | null
  }
  my_studio_members: {
    args: object
    result: string[]
  }
  my_studios: {
    args: object
    result: string[]
  }
  my_trainees: {
    args: object
    result: string[]
  }
  my_working_coach: {
    args: object
    result: string | null
  }
  next_split: {
    args: { p_client: string | null }
    result: number | null
  }
  next_splits: {
    args: object
    result: Tables['coaching_splits']['row'][]
  }
  owed_after: {
    args: { p_client: string | null; p_changes: unknown }
    result: number[] | null
  }
  owed_packages: {
    args: object
    result: { client_email: string | null; amount: number | null }[]
  }
  own_debts: {
    args: object
    result: {
      coach_email: string | null
      balance: number | null
      open_months: number | null
      has_left: boolean | null
    }[]
  }
  own_eaten_meals: {
    args: object
    result: { log_date: string | null; meals: string[] | null }[]
  }
  own_team: {
    args: object
    result: unknown
  }
  people_in_classes: {
    args: { p_emails: string[] | null }
    result: {
      email: string | null
      name: string | null
      phone: string | null
      plan_type: string | null
      coaching_end: string | null
      coach_email: string | null
    }[]
  }
  plan_months: {
    args: { p_plan: string | null }
    result: number | null
  }
  punch_booking: {
    args: { p_booking: number | null }
    result: string | null
  }
  raise_activity_alert: {
    args: {
      p_coach: string | null
      p_event: string | null
      p_label: string | null
      p_meta: unknown
      p_session: string | null
      p_ua: string | null
    }
    result: string | null
  }
  recent_pains: {
    args: { p_since: string | null }
    result: Tables['exercise_notes']['row'][]
  }
  recommended_coaches: {
    args: object
    result: {
      name: string | null
      email: string | null
      phone: string | null
      note: string | null
      rank: number | null
    }[]
  }
  record_holders: {
    args: { p_board: string | null; p_names?: string[] | null }
    result: {
      exercise: string | null
      holder: number | null
      is_me: boolean | null
      name: string | null
      coach: string | null
      weight: string | null
      reps: string | null
      orm: number | null
      log_date: string | null
    }[]
  }
  record_rank: {
    args: { p_exercises: string[] | null; p_board: string | null }
    result: number | null
  }
  refund_open_charges: {
    args: object
    result: unknown
  }
  refund_own_tokens: {
    args: { p_spend_id: number | null }
    result: unknown
  }
  release_reply: {
    args: { p_item: number | null; p_text?: string | null }
    result: string | null
  }
  remove_deputy: {
    args: { p_deputy: string | null; p_keep_shares?: boolean | null }
    result: boolean | null
  }
  remove_from_studio: {
    args: { p_client: string | null }
    result: boolean | null
  }
  remove_injury: {
    args: { p_client: string | null; p_injury: unknown }
    result: unknown[]
  }
  remove_photo: {
    args: { p_path: string | null }
    result: boolean | null
  }
  remove_presenter_referral: {
    args: { p_id: number | null }
    result: number | null
  }
  rename_client_email: {
    args: { p_old: string | null; p_new: string | null; p_by_himself?: boolean | null }
    result: null
  }
  rename_coach_email: {
    args: { p_old: string | null; p_new: string | null; p_by_himself?: boolean | null }
    result: null
  }
  reprice_paid_months: {
    args: { p_client: string | null; p_was: number | null }
    result: number | null
  }
  request_client_tokens: {
    args: { p_packs?: number | null }
    result: unknown
  }
  request_freelancer: {
    args: {
      p_name: string | null
      p_email: string | null
      p_phone: string | null
      p_enhancement?: string | null
      p_waiver_version?: string | null
      p_plan?: string | null
    }
    result: unknown
  }
  reset_debt: {
    args: { p_client: string | null; p_shown: number | null }
    result: null
  }
  run_auto_renewals: {
    args: object
    result: { renewed: number | null; failed: string[] | null } | null
  }
  save_cycle: {
    args: {
      p_client: string | null
      p_status: string | null
      p_goal: string | null
      p_details: string | null
      p_start: string | null
      p_compounds: unknown
    }
    result: Tables['cycles']['row'][]
  }
  save_menu: {
    args: {
      p_email: string | null
      p_menu: unknown
      p_targets: unknown
      p_seen?: string | null
      p_is_own?: boolean | null
    }
    result: string | null
  }
  save_own_day_targets: {
    args: { p_targets: unknown }
    result: boolean | null
  }
  save_own_plan: {
    args: {
      p_kind: string | null
      p_plan: unknown
      p_seen?: string | null
      p_charges?: number[] | null
      p_day_targets?: unknown
      p_avoid?: string[] | null
    }
    result: boolean | null
  }
  search_food: {
    args: { q: string | null; lim?: number | null }
    result: {
      name: string | null
      kcal: number | null
      protein: number | null
      carbs: number | null
      fat: number | null
      hits: number | null
    }[]
  }
  see_chat: {
    args: { p_client: string | null; p_until: string | null }
    result: null
  }
  send_weekly_weigh_ins: {
    args: { p_force?: boolean | null }
    result: { sent: number | null; failed: string[] | null } | null
  }
  seniors_who_ask: {
    args: object
    result: { email: string | null; name: string | null }[]
  }
  set_coach_role: {
    args: { p_coach: string | null; p_role: string | null; p_shown: string | null }
    result: {
      done: boolean | null
      role: string | null
      credited: number | null
      rewarded: string | null
    } | null
  }
  set_coach_tokens: {
    args: { p_coach: string | null; p_balance: number | null; p_shown?: number | null }
    result: number | null
  }
  set_freeze: {
    args: { p_client: string | null; p_today: string | null; p_until: string | null }
    result: Tables['clients']['row'][]
  }
  set_treating_deputy: {
    args: { p_client: string | null; p_deputy?: string | null }
    result: Tables['client_deputies']['row'][]
  }
  settle_former_debt: {
    args: { p_client: string | null; p_amount: number | null; p_shown: number | null }
    result: null
  }
  settle_press: {
    args: { p_entry: string | null }
    result: unknown
  }
  settle_with_deputy: {
    args: { p_deputy: string | null; p_shown: number | null; p_part?: number | null }
    result: null
  }
  shop_catalogue: {
    args: object
    result: {
      id: number | null
      name: string | null
      category: string | null
      description: string | null
      spec: string | null
      price: number | null
      was_price: number | null
      image_url: string | null
      tag: string | null
      in_stock: boolean | null
    }[]
  }
  show_to_deputy: {
    args: { p_client: string | null; p_deputy: string | null; p_shown: boolean | null }
    result: Tables['client_deputies']['row'][]
  }
  sign_waiver: {
    args: { p_version: string | null }
    result: string | null
  }
  signs_of_life: {
    args: object
    result: {
      email: string | null
      name: string | null
      gender: string | null
      coach_email: string | null
      coach_name: string | null
      goal: string | null
      active_since: string | null
      last_seen: string | null
      workout: string | null
      food: string | null
      weigh_in: string | null
      message_at: string | null
      message_by: string | null
      alert: number | null
    }[]
  }
  spend_tokens: {
    args: { p_amount: number | null; p_label: string | null; p_kind?: string | null }
    result: unknown
  }
  start_deload: {
    args: { p_client: string | null }
    result: unknown
  }
  store_reply: {
    args: {
      p_item: number | null
      p_reply: string | null
      p_model: string | null
      p_input_tokens: number | null
      p_output_tokens: number | null
      p_billed: number | null
      p_notice: string | null
      p_text?: string | null
    }
    result: number | null
  }
  studio_people: {
    args: object
    result: {
      email: string | null
      name: string | null
      phone: string | null
      plan_type: string | null
      coaching_end: string | null
      coach_email: string | null
      sessions_remaining: number | null
      frozen_until: string | null
    }[]
  }
  studio_trainees: {
    args: object
    result: string[]
  }
  studio_waiting: {
    args: object
    result: { orders: number | null; teachers: number | null }[]
  }
  studio_week_workouts: {
    args: { p_from: string | null; p_to: string | null }
    result: {
      booking_id: number | null
      seq: number | null
      split_day: number | null
      split_total: number | null
      label: string | null
    }[]
  }
  swap_food_reference: {
    args: { p_load: string | null }
    result: number | null
  }
  team_of: {
    args: { p_person: string | null; p_from: string | null }
    result: { coach: string | null; email: string | null; name: string | null }[]
  }
  team_steps: {
    args: { p_day: string | null }
    result: { is_me: boolean | null; name: string | null; steps: number | null }[]
  }
  threads_of_deputy: {
    args: { p_deputy: string | null }
    result: { coach_email: string | null; client_email: string | null }[]
  }
  trainees_of: {
    args: { p_coach: string | null }
    result: string[]
  }
  unmark_payment_paid: {
    args: { p_id: number | null }
    result: string | null
  }
  unread_messages: {
    args: object
    result: unknown
  }
  unsearched_questions: {
    args: object
    result: { id: number | null; message_text: string | null }[]
  }
  update_own_last_seen: {
    args: object
    result: boolean | null
  }
  was_coach: {
    args: object
    result: boolean | null
  }
  workouts_with: {
    args: { p_client: string | null; p_exercises: string[] | null }
    result: Tables['workout_logs']['row'][]
  }
  zv_split_label: {
    args: { p_day: unknown }
    result: string | null
  }
}
