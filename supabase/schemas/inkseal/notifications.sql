create or replace function app.follow_reminder_schedule() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.schedule_reminders(new.document_id);
  return null;
end $$;

-- When a person wants to be written to, if something happens now.
create or replace function app.mail_time(p_preferences public.inkseal_notification_preferences, p_now timestamptz default now())
returns timestamptz language plpgsql stable set search_path = '' as $$
declare
  v_zone text := p_preferences.timezone;
  v_here timestamp;
  v_start time := p_preferences.quiet_hours_start;
  v_end time := p_preferences.quiet_hours_end;
  v_morning timestamp;
begin
  begin
    v_here := p_now at time zone v_zone;
  exception when invalid_parameter_value then
    v_zone := 'UTC';
    v_here := p_now at time zone v_zone;
  end;
  v_morning := date_trunc('day', v_here) + interval '8 hours';
  case p_preferences.digest_frequency
    when 'never' then return null;
    when 'daily' then v_here := v_morning + case when v_here >= v_morning then interval '1 day' else interval '0' end;
    when 'weekly' then
      v_morning := date_trunc('week', v_here) + interval '8 hours';
      v_here := v_morning + case when v_here >= v_morning then interval '7 days' else interval '0' end;
    else
      if v_start < v_end and v_here::time >= v_start and v_here::time < v_end
        or v_start > v_end and (v_here::time >= v_start or v_here::time < v_end) then
        v_here := date_trunc('day', v_here) + v_end
          + case when v_start > v_end and v_here::time >= v_start then interval '1 day' else interval '0' end;
      end if;
  end case;
  return v_here at time zone v_zone;
end $$;

create or replace function app.plan_notice_mail() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_preferences public.inkseal_notification_preferences;
begin
  select * into v_preferences from public.inkseal_notification_preferences where user_id = new.user_id;
  if v_preferences.id is null then
    select * into v_preferences from jsonb_populate_record(null::public.inkseal_notification_preferences,
      '{"email_on_signed": true, "email_on_completed": true, "email_on_declined": true, "email_on_viewed": false,
        "email_on_comment": true, "email_on_expired": true, "email_on_assigned": true, "digest_frequency": "instant",
        "timezone": "UTC"}');
  end if;
  if coalesce((to_jsonb(v_preferences) ->> ('email_on_' || new.type))::boolean, false) then
    new.mail_at := app.mail_time(v_preferences);
    -- Whatever is due for one person at the same time goes out as one letter.
    if new.mail_at is not null then
      perform public.schedule_work('inkseal-notice-mail', jsonb_build_object('user_id', new.user_id, 'lane', new.user_id),
        new.mail_at, format('%s %s', new.user_id, new.mail_at));
    end if;
  end if;
  return new;
end $$;
