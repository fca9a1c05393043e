-- The tickets that came in within a time, by who has them, by day and by kind. What was solved by the end of that time, or
-- first after it, counts as it was then, for whoever had it: the same month printed again says the same.
create or replace function public.assistra_report(p_workspace_id uuid, p_from timestamptz, p_to timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with ticket as materialized (
      select coalesce(s.priority, t.priority) as priority, t.channel, t.created_at, s.solved_at, t.satisfaction_rating,
        extract(epoch from s.took) / 3600 as hours,
        -- Whoever is answered once all is solved has waited for nothing.
        case when t.first_response_at <= coalesce((select min(solved_at) from app.assistra_solutions where ticket_id = t.id), 'infinity')
          then extract(epoch from t.first_response_at - t.created_at) / 3600 end as first_hours,
        coalesce(least(t.first_response_missed_at, t.resolution_missed_at) <= coalesce(s.solved_at, 'infinity'), false)::int as missed,
        case when s.solved_at is null then t.assignee_id else s.assignee_id end as assignee_id
      from public.assistra_tickets t
      left join lateral (
        select * from app.assistra_solutions where ticket_id = t.id and coalesce(reopened_at >= p_to, true) order by solved_at limit 1) s on true
      where t.workspace_id = p_workspace_id and t.created_at >= p_from and t.created_at < p_to
    ), agent as (
      select assignee_id, count(*) as tickets, count(solved_at) as resolved, round(avg(hours), 1) as hours,
        round(avg(satisfaction_rating), 1) as satisfaction, sum(missed) as missed
      from ticket group by 1
    )
    select jsonb_build_object(
      'total', count(*), 'resolved', count(solved_at), 'breaches', coalesce(sum(missed), 0),
      'avgFirstResponseHours', round(avg(first_hours), 1), 'avgResolutionHours', round(avg(hours), 1),
      'avgSatisfaction', round(avg(satisfaction_rating), 1),
      'waiting', (select count(*) from public.assistra_tickets
        where workspace_id = p_workspace_id and waiting_since is not null and status <> 'closed'),
      'agents', (select coalesce(jsonb_agg(jsonb_build_object(
        'assignee_id', coalesce(assignee_id::text, 'unassigned'), 'name', case when assignee_id is not null then app.person_label(assignee_id) end, 'ticketCount', tickets, 'resolvedCount', resolved,
        'avgResolutionHours', hours, 'avgSatisfaction', satisfaction, 'slaBreachCount', missed) order by tickets desc, assignee_id), '[]') from agent),
      'days', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'created', n) order by day), '[]')
        from (select (created_at at time zone p_zone)::date as day, count(*) as n from ticket group by 1) d),
      'priorities', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, count(*) as n from ticket group by 1) p),
      'channels', (select coalesce(jsonb_object_agg(channel, n), '{}') from (select channel, count(*) as n from ticket group by 1) c))
    from ticket);
end $$;
select app.offer('public.assistra_report(uuid,timestamp with time zone,timestamp with time zone,text)', 'authenticated');

-- How content customers are. Weeks begin on Sunday, by the reader's own clock.
create or replace function public.assistra_csat_metrics(p_workspace_id uuid, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with survey as materialized (
      select id, rating, comment, submitted_at, contact_name, created_at,
        (submitted_at at time zone p_zone)::date - extract(dow from submitted_at at time zone p_zone)::int as week
      from public.assistra_csat_surveys where workspace_id = p_workspace_id
    )
    select jsonb_build_object(
      'totalSurveys', count(*), 'totalResponses', count(rating),
      'responseRate', coalesce(round(count(rating) * 100.0 / nullif(count(*), 0)), 0),
      'avgRating', round(avg(rating), 1),
      'npsScore', floor((count(*) filter (where rating >= 4) - count(*) filter (where rating <= 2)) * 100.0 / nullif(count(rating), 0) + 0.5),
      'ratingDistribution', (select jsonb_agg(jsonb_build_object('rating', r, 'count', (select count(*) from survey where rating = r)) order by r)
        from generate_series(1, 5) r),
      'recentFeedback', (select coalesce(jsonb_agg(jsonb_build_object('rating', rating, 'comment', comment, 'submitted_at', submitted_at,
          'contact_name', contact_name) order by created_at desc, id), '[]')
        from (select * from survey where rating is not null and comment <> '' order by created_at desc, id limit 10) f),
      'trendByWeek', (select coalesce(jsonb_agg(jsonb_build_object('week', week, 'avgRating', average, 'count', n) order by week), '[]')
        from (select week, round(avg(rating), 1) as average, count(*) as n from survey where rating is not null group by 1 order by 1 desc limit 12) w))
    from survey);
end $$;
select app.offer('public.assistra_csat_metrics(uuid,text)', 'authenticated');
