-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.wardel_figures(p_zone text) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  return jsonb_build_object(
    'totalUsers', (select count(*) from public.profiles),
    'totalPages', (select count(*) from public.pages where deleted_at is null),
    'totalWorkspaces', (select count(*) from public.workspaces),
    'totalDocuments', (select count(*) from public.scrivana_documents),
    'totalSheets', (select count(*) from public.databases),
    -- Until there is a calendar.
    'totalBookings', 0,
    'signUps', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(p.count, 0)) order by d)
      from generate_series(v_today - 6, v_today, interval '1 day') d
      left join (
        select (created_at at time zone p_zone)::date as day, count(*) from public.profiles
        where created_at > now() - interval '8 days' group by 1
      ) p on p.day = d::date),
    'recentUsers', (
      select coalesce(jsonb_agg(to_jsonb(p)), '[]') from (
        select user_id, display_name, avatar_url, created_at from public.profiles order by created_at desc, user_id limit 10
      ) p)
  );
end $$;

select app.offer('public.wardel_figures(text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
