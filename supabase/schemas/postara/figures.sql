-- What a mailbox did in the last days, counted over all of its mail.
create or replace function public.postara_figures(p_account_id uuid, p_days int, p_zone text default 'UTC') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v jsonb;
begin
  perform app.postara_require(p_account_id, 'own');
  if not exists (select from pg_timezone_names where name = p_zone) then p_zone := 'UTC'; end if;
  with m as materialized (
    select thread_id, is_sent, sent_at, lower(from_email) as email, from_name, people, is_automatic or category is not null as is_program
    from public.postara_messages
    where account_id = p_account_id and sent_at > now() - make_interval(days => greatest(1, least(p_days, 366))) and box <> 'junk'
  ), gaps as (
    -- Each answer to somebody else's mail, within a week.
    select email, is_sent, before_email, extract(epoch from sent_at - before_at) / 3600 as hours from (
      select *, lag(sent_at) over w as before_at, lag(is_sent) over w as before_sent, lag(email) over w as before_email
      from m window w as (partition by thread_id order by sent_at)) g
    where before_sent <> is_sent and sent_at - before_at between interval '1 second' and interval '7 days'
  ), met as (
    select email, max(name) as name, sum(sent)::int as sent, sum(received)::int as received, max(at) as last_at from (
      select email, from_name as name, 0 as sent, 1 as received, sent_at as at from m where not is_sent and not is_program
      union all
      select p, null, 1, 0, sent_at from m cross join unnest(people) p where is_sent
    ) p group by email order by sum(sent) + sum(received) desc, email limit 50
  )
  select jsonb_build_object(
    'sent', count(*) filter (where is_sent), 'received', count(*) filter (where not is_sent),
    'answerHours', (select avg(hours) from gaps where is_sent),
    'days', (select coalesce(jsonb_object_agg(day, jsonb_build_array(sent, received)), '{}') from (
      select (sent_at at time zone p_zone)::date as day, count(*) filter (where is_sent) as sent, count(*) filter (where not is_sent) as received from m group by 1) d),
    'hours', (select coalesce(jsonb_agg(jsonb_build_array(weekday, hour, n)), '[]') from (
      select extract(isodow from sent_at at time zone p_zone)::int as weekday, extract(hour from sent_at at time zone p_zone)::int as hour, count(*) as n
      from m group by 1, 2) h),
    'people', (select coalesce(jsonb_agg(to_jsonb(met) || jsonb_build_object(
        'theirHours', (select avg(hours) from gaps g where not g.is_sent and g.email = met.email),
        'yourHours', (select avg(hours) from gaps g where g.is_sent and g.before_email = met.email)) order by sent + received desc, email), '[]') from met))
  into v from m;
  return v;
end $$;
select app.offer('public.postara_figures(uuid,integer,text)', 'authenticated');

-- How the inbox stands, and the score that its owner's page worked out on each of the last days.
create or replace function public.postara_health(p_account_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  return (select jsonb_build_object('threads', count(*), 'unread', count(*) filter (where not is_read), 'unlabeled', count(*) filter (where labels = '{}'),
      'starred', count(*) filter (where is_starred), 'stale', count(*) filter (where not is_read and last_message_at < now() - interval '30 days'))
    from public.postara_threads where account_id = p_account_id and not (is_archived or is_trashed or is_junk or is_snoozed))
    || jsonb_build_object('hasMail', exists (select from public.postara_threads where account_id = p_account_id),
      'archived', (select count(*) from (
        select from public.postara_threads where account_id = p_account_id and is_archived and not (is_trashed or is_junk or is_snoozed) and has_received limit 10000) a),
      'scores', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'score', score) order by day), '[]')
        from public.postara_scores where account_id = p_account_id and day > current_date - 30));
end $$;
select app.offer('public.postara_health(uuid)', 'authenticated');

create or replace function public.postara_keep_score(p_account_id uuid, p_score int) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  insert into public.postara_scores (account_id, day, score) values (p_account_id, current_date, greatest(0, least(p_score, 100)))
  on conflict (account_id, day) do update set score = excluded.score;
end $$;
select app.offer('public.postara_keep_score(uuid,integer)', 'authenticated');

-- How often somebody wrote, since when, and how long they took to answer, of their last thousand mails.
create or replace function public.postara_sender(p_account_id uuid, p_email text) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('emailCount', count(*), 'firstSeen', min(sent_at), 'avgResponseHours', avg(hours) filter (where hours > 0 and hours < 168))
  from (
    select m.sent_at, extract(epoch from m.sent_at - (
      select max(b.sent_at) from public.postara_messages b where b.thread_id = m.thread_id and b.sent_at < m.sent_at)) / 3600 as hours
    from public.postara_messages m where account_id = p_account_id and from_email = p_email order by sent_at desc limit 1000
  ) m
$$;
select app.offer('public.postara_sender(uuid,text)', 'authenticated');

-- Who answers a mailbox that several people look after. A thread is with whoever wrote its last letter, until it leaves the inbox.
create or replace function public.postara_team(p_account_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  return (
    with members as (
      select user_id, true as is_owner from public.postara_accounts where id = p_account_id
      union all select delegate_user_id, false from public.postara_delegates where account_id = p_account_id
    ), written as (
      select s.created_by, m.thread_id, m.sent_at, extract(epoch from m.sent_at - (
        select max(b.sent_at) from public.postara_messages b where b.thread_id = m.thread_id and not b.is_sent and b.sent_at < m.sent_at)) / 60 as minutes
      from public.postara_scheduled_sends s join public.postara_messages m on m.id = s.message_id
      where s.account_id = p_account_id and s.status = 'sent' and s.sent_at > now() - interval '90 days' and s.payload -> 'automatic' is null
    ), lasting as (
      select distinct on (w.thread_id) w.created_by, not (t.is_archived or t.is_trashed) as is_open
      from written w join public.postara_threads t on t.id = w.thread_id order by w.thread_id, w.sent_at desc
    )
    select coalesce(jsonb_agg(jsonb_build_object('id', m.user_id, 'name', coalesce(nullif(p.display_name, ''), p.email), 'email', p.email, 'isOwner', m.is_owner,
      'assigned', (select count(*) from lasting l where l.created_by = m.user_id and is_open),
      'completed', (select count(*) from lasting l where l.created_by = m.user_id and not is_open),
      'avgResponseMin', (select avg(minutes) from written w where w.created_by = m.user_id)) order by m.is_owner desc, p.display_name), '[]')
    from members m join public.profiles p on p.user_id = m.user_id);
end $$;
select app.offer('public.postara_team(uuid)', 'authenticated');
