-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.postara_list(
  p_account_id uuid, p_wish jsonb, p_before timestamptz default null, p_before_id uuid default null, p_limit int default 100
) returns setof public.postara_threads language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text[] := array[format('account_id = %L', p_account_id), app.postara_folder_sql(p_wish ->> 'folder')];
  v_query constant tsquery := app.postara_query(coalesce(p_wish ->> 'words', ''));
begin
  perform app.postara_require(p_account_id, 'read');
  if p_account_id <> all (app.postara_mine('own')) then v_where := v_where || 'not is_private'::text; end if;
  if p_wish ->> 'category' is not null then v_where := v_where || format('coalesce(category, ''primary'') = %L', p_wish ->> 'category'); end if;
  if p_wish ->> 'label' is not null then v_where := v_where || format('labels <> ''{}'' and labels @> %L', array[p_wish ->> 'label']); end if;
  v_where := v_where || array(select app.postara_filter_sql(f) from jsonb_array_elements_text(app.list(p_wish -> 'filters')) f);
  v_where := v_where || array(select app.postara_operator_sql(lower(key), value) from jsonb_each_text(case when jsonb_typeof(p_wish -> 'operators') = 'object' then p_wish -> 'operators' else '{}' end) limit 20);
  if numnode(v_query) > 0 then
    v_where := v_where || format('id in (select thread_id from (select thread_id from public.postara_messages where account_id = %L and words @@ %L::tsquery
      order by sent_at desc limit 2000) m)', p_account_id, v_query);
  end if;
  if p_before is not null then v_where := v_where || format('(listed_at, id) < (%L::timestamptz, %L::uuid)', p_before, p_before_id); end if;
  -- Pinned ones stand above all others, however old they are. Words are looked up once.
  if numnode(v_query) = 0 then
    if p_before is null then
      return query execute format('select * from public.postara_threads t where is_pinned and %s order by listed_at desc, id desc limit 50', array_to_string(v_where, ' and '));
    end if;
    v_where := v_where || 'not is_pinned'::text;
  end if;
  return query execute format('select * from public.postara_threads t where %s order by listed_at desc, id desc limit %s',
    array_to_string(v_where, ' and '), greatest(1, least(p_limit, 500)));
end $$;

select app.offer('public.postara_list(uuid,jsonb,timestamp with time zone,uuid,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
