-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.sharewick_add_grants(p_company_id uuid, p_grants jsonb) returns setof public.sharewick_option_grants
language plpgsql set search_path = '' as $$
declare
  v_grant jsonb;
  v_id uuid;
  v_ids uuid[] := '{}';
begin
  for v_grant in select * from jsonb_array_elements(p_grants) loop
    v_id := coalesce(app.as_id(v_grant ->> 'id'), gen_random_uuid());
    perform app.write_rows('public.sharewick_option_grants', p_company_id,
      jsonb_build_array(v_grant - 'employee_id' || jsonb_build_object('id', v_id)));
    perform app.tie_to_staff(array[v_id], (v_grant ->> 'employee_id')::uuid);
    v_ids := v_ids || v_id;
  end loop;
  return query select * from public.sharewick_option_grants where id = any (v_ids);
end $$;

select app.offer('public.sharewick_add_grants(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
