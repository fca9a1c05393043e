-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}', p_people_per_day int default null
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_room_today int;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
  v_gone jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever had these disappeared. What the server hadn't got yet is sent after all.
  update public.mail_letters set status = 'waiting' where status = 'sending' and due_at <= now() and not is_begun;
  -- It may have got the others, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from app.waiting_letters(p_most);
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' order by m.served_at limit 1;
    if found then
      -- An app that is asked for none can say why its readers wait.
      v_room_today := greatest(app.room_today(v_mailing, p_people_per_day), 0);
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, v_room_today);
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more,
        served_at = clock_timestamp() + case v_room_today when 0 then interval '5 minutes' else interval '0' end where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  loop
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) into v_gone
    from app.waiting_letters(greatest(p_most, 20)) l join public.mailings m on m.id = l.mailing_id
    where m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email);
    exit when v_gone is null;
    perform public.note_letters(v_gone);
  end loop;

  with waiting as (
    select * from app.waiting_letters(p_most)
  ), mailing as materialized (
    select id, workspace_id, from_email, can_leave, app.room_today(m, p_people_per_day) as room_today
    from public.mailings m where m.status = 'active' and m.id in (select mailing_id from waiting)
  ), next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, m.room_today
    from waiting l join mailing m on m.id = l.mailing_id
  ), chosen as (
    select id, can_leave from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, is_begun = chosen.can_leave,
      -- Whoever wrote to one person hears soon that it may have got lost.
      due_at = now() + case when chosen.can_leave then interval '3 minutes' else interval '40 seconds' end
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark, l.attempts
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where app.domain_key(m) is not null group by 1
    union all
    select 'many by ' || reach.writer, date_trunc('day', now(), 'UTC'), sum(n)
    from (select workspace_id, count(*) as n from claimed join public.mailings m on m.id = mailing_id
      join app.mail_apps a on a.app = m.app and a.more is not null group by 1) sent, app.reach_of(workspace_id) reach
    group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '45 seconds');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', app.sending_domain(m.workspace_id, m.from_email) is not null)), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select case l.status when 'sending' then l.due_at else greatest(l.due_at, now() + interval '1 minute') end as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m, p_people_per_day) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[],int)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
