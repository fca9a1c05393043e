-- What the next readers did with everything they got, for the daily look at each of them.
create or replace function public.heraldo_read_histories(p_workspace_id uuid, p_after uuid, p_most int default 500) returns table (
  id uuid, joined text, gone text, age float8, tags text[], unsubscribed_at timestamptz, bounce_type text, lifecycle_stage text, sends int, opens int, clicks int, bounces int, leaves int,
  first_sent_at timestamptz, last_sent_at timestamptz, last_engaged_at timestamptz, frequency int, recent int, previous int, first_half numeric, second_half numeric,
  months text[], devices int
) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name)
  select r.id, to_char(r.created_at at time zone zone.name, 'YYYY-MM'), to_char(r.unsubscribed_at at time zone zone.name, 'YYYY-MM'),
    greatest(extract(epoch from now() - r.created_at) / 86400, 0)::float8, r.tags, r.unsubscribed_at, r.bounce_type, r.lifecycle_stage, s.sends, s.opens, s.clicks, s.bounces, s.leaves, s.first_sent_at, s.last_sent_at, s.last_engaged_at,
    s.frequency, s.recent, s.previous, s.first_half, s.second_half, coalesce(s.months, '{}'),
    case when s.opens = 0 then 0 else (select count(distinct device)::int from public.heraldo_open_events o where o.subscriber_id = r.id and device <> 'Unknown') end
  from (
    select * from public.heraldo_subscribers where workspace_id = p_workspace_id and heraldo_subscribers.id > p_after order by heraldo_subscribers.id limit p_most
  ) r cross join zone cross join lateral (
    select count(*)::int as sends, count(opened_at)::int as opens, count(clicked_at)::int as clicks, count(bounced_at)::int as bounces,
      count(unsubscribed_at)::int as leaves, min(sent_at) as first_sent_at, max(sent_at) as last_sent_at, max(greatest(opened_at, clicked_at)) as last_engaged_at,
      count(*) filter (where sent_at > now() - interval '90 days' and coalesce(opened_at, clicked_at) is not null)::int as frequency,
      count(*) filter (where greatest(opened_at, clicked_at) > now() - interval '30 days')::int as recent,
      count(*) filter (where greatest(opened_at, clicked_at) between now() - interval '60 days' and now() - interval '30 days')::int as previous,
      avg((opened_at is not null)::int) filter (where place <= n / 2) as first_half, avg((opened_at is not null)::int) filter (where place > n / 2) as second_half,
      array_agg(distinct to_char(coalesce(opened_at, clicked_at) at time zone zone.name, 'YYYY-MM')) filter (where coalesce(opened_at, clicked_at) is not null) as months
    from (
      select *, row_number() over (order by sent_at, sends.id) as place, count(*) over () as n
      from public.heraldo_sends sends where subscriber_id = r.id and sent_at is not null
    ) own
  ) s order by r.id
$$;
select app.offer('public.heraldo_read_histories(uuid,uuid,integer)', 'service_role');

-- Keeps what was worked out of these histories, and the score and stage by which segments and rules find a reader.
create or replace function public.heraldo_keep_figures(p_workspace_id uuid, p_rows jsonb) returns void
language plpgsql set search_path = '' as $$
begin
  insert into public.heraldo_reader_figures
  select f.* from jsonb_array_elements(p_rows) item,
    jsonb_populate_record(null::public.heraldo_reader_figures, item || jsonb_build_object('workspace_id', p_workspace_id)) f
  join public.heraldo_subscribers r on r.id = f.subscriber_id and r.workspace_id = p_workspace_id
  on conflict (subscriber_id) do update set sends = excluded.sends, opens = excluded.opens, clicks = excluded.clicks, bounces = excluded.bounces,
    leaves = excluded.leaves, last_sent_at = excluded.last_sent_at, last_engaged_at = excluded.last_engaged_at, frequency = excluded.frequency,
    score = excluded.score, open_score = excluded.open_score, click_score = excluded.click_score, recency_score = excluded.recency_score,
    frequency_score = excluded.frequency_score, grade = excluded.grade, trend = excluded.trend, segment = excluded.segment, risk = excluded.risk,
    risk_level = excluded.risk_level, engagement_trend = excluded.engagement_trend, days_to_churn = excluded.days_to_churn,
    devices = excluded.devices;
  update public.heraldo_subscribers r set engagement_score = f.score, lifecycle_stage = coalesce(f.stage, r.lifecycle_stage)
  from jsonb_to_recordset(p_rows) as f (subscriber_id uuid, score int, stage text)
  where r.id = f.subscriber_id and r.workspace_id = p_workspace_id
    and (r.engagement_score, r.lifecycle_stage) is distinct from (f.score, coalesce(f.stage, r.lifecycle_stage));
end $$;
select app.offer('public.heraldo_keep_figures(uuid,jsonb)', 'service_role');

-- Keeps what all readers come to, as whoever went through them counted it.
create or replace function public.heraldo_keep_audience(p_workspace_id uuid, p_figures jsonb) returns void
language sql set search_path = '' as $$
  insert into public.heraldo_audience_figures (workspace_id, figures) values (p_workspace_id, p_figures)
  on conflict (workspace_id) do update set figures = excluded.figures, counted_at = now()
$$;
select app.offer('public.heraldo_keep_audience(uuid,jsonb)', 'service_role');

-- Has the readers looked at again where that is more than an hour ago, or many have come since: someone wants to see
-- their figures.
create or replace function public.heraldo_freshen(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_counted public.heraldo_audience_figures;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  select * into v_counted from public.heraldo_audience_figures where workspace_id = p_workspace_id;
  if v_counted.counted_at > now() - interval '1 hour' and (v_counted.figures #>> '{mails,readers}')::int / 10 >= (
    select count(*) from public.heraldo_subscribers where workspace_id = p_workspace_id and created_at > v_counted.counted_at
  ) then return false; end if;
  -- Once after each count, whoever looks.
  return public.schedule_work('heraldo-look', jsonb_build_object('workspace_id', p_workspace_id), now(),
    concat_ws(' ', p_workspace_id, v_counted.counted_at, date_bin('1 hour', now(), '2000-01-01Z')));
end $$;
select app.offer('public.heraldo_freshen(uuid)', 'authenticated');

-- Readers by what is known of them, the foremost first: by their score, by how likely they drift away, or by how often they read.
create or replace function public.heraldo_rank_readers(
  p_workspace_id uuid, p_by text default 'score', p_group text default null, p_search text default '', p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable set search_path = '' as $$
declare
  v_search constant text := lower(trim(p_search));
  v_found uuid[];
  v_where text := 'f.workspace_id = $1 and f.grade is not null and ($2 is null or $2 in (f.grade, f.segment, f.risk_level))';
  v_total int;
begin
  if v_search <> '' then
    -- A value, not a question within the question: of those, one is compared with the next.
    v_found := array(select id from public.heraldo_subscribers where workspace_id = p_workspace_id
      and strpos(lower(concat_ws(' ', email, first_name, last_name)), v_search) > 0);
    v_where := v_where || ' and f.subscriber_id = any ($3)';
  end if;
  execute format('select count(*) from public.heraldo_reader_figures f where %s', v_where) into v_total using p_workspace_id, p_group, v_found;
  return query execute format($f$
    select to_jsonb(f) - 'workspace_id' || jsonb_build_object('email', r.email, 'first_name', r.first_name, 'last_name', r.last_name), $6
    from (select f.subscriber_id, row_number() over () as place from (
      select f.subscriber_id from public.heraldo_reader_figures f where %s order by %s, f.subscriber_id offset $4 limit $5) f) page
    join public.heraldo_reader_figures f using (subscriber_id) join public.heraldo_subscribers r on r.id = f.subscriber_id order by page.place $f$,
    v_where, case p_by when 'risk' then 'f.risk desc nulls last' when 'frequency' then 'f.frequency desc' else 'f.score desc' end)
  using p_workspace_id, p_group, v_found, p_from, least(p_most, 500), v_total;
end $$;
select app.offer('public.heraldo_rank_readers(uuid,text,text,text,integer,integer)', 'authenticated');

-- How those came in who joined in these days.
create or replace function public.heraldo_joined(p_workspace_id uuid, p_days int default 30) returns table (source text, count int)
language sql stable set search_path = '' as $$
  select source, count(*)::int from public.heraldo_subscribers
  where workspace_id = p_workspace_id and created_at >= now() - p_days * interval '1 day' group by 1 order by 2 desc limit 8
$$;
select app.offer('public.heraldo_joined(uuid,integer)', 'authenticated');
